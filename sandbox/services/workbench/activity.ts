import { type Methods, Refusal } from '../../computer/method.ts'
import type { Account } from '../../core/account.ts'
import { type Endpoints, signedIn } from '../../core/endpoint.ts'
import { anyText, object, oneOf, optional, params, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { colleaguesOf, rosterOf } from '../colleagues/state.ts'
import { type Chat, chatsOf } from '../messaging/Chats.ts'
import { groupOf, workbenchOf } from './state.ts'

export const activityEndpoints: Endpoints = {
  'GET /app/im/workbench-activity': signedIn(
    { query: object({ conv: text, colleagueId: optional(text), workbenchId: optional(anyText) }) },
    (visit) => {
      const { account, query, world } = visit
      const { colleagueId, conv, workbenchId } = query
      const chat = groupOf(visit, conv)
      const works = worksIn(chat).filter(({ task }) => {
        return workbenchId === undefined || task.workbenchId === workbenchId
      })
      const running = works.filter(({ work }) => work.state === 'running')
      const about = {
        workingIds: [...new Set(running.map((one) => one.colleagueId))],
        runningResults: [],
        queuedResults: [],
        botActivities: [],
      }
      if (!colleagueId) {
        const summaries = chat.group.agents.map(({ colleagueId: id }) => ({
          id,
          background: about.workingIds.includes(id),
        }))
        return { ...about, summaries }
      }
      const tasks = works
        .filter((one) => one.colleagueId === colleagueId)
        .map(({ task, work }) => ({
          id: task.id,
          kind: 'workbench',
          label: task.text,
          status: work.state,
          steps: [],
          children: [],
        }))
      const own = rosterOf(account).find(({ id }) => id === colleagueId)
      if (!own) return { ...about, tasks }
      const { hostId, sessionId } = own
      return {
        ...about,
        tasks,
        owner: true,
        body: bodyOf(world, account, colleagueId),
        binding: { sessionId, accountId: account.name, hostId },
      }
    },
  ),
}

export const activityMethods: Methods = {
  'colleagues.activity': (call) => {
    const { accountId, hostId, id, sessionId } = params(call, {
      world: oneOf('code'),
      sessionId: text,
      id: text,
      accountId: text,
      hostId: text,
    })
    const { account, device } = call.computer
    const colleague = colleaguesOf(call.computer).find((one) => one.id === id && one.sessionId === sessionId)
    if (!colleague || accountId !== account.name || hostId !== device) throw new Refusal('没有这位同事')
    return { version: 1, ...bodyOf(call.sandbox, account, id) }
  },
}

/** What AI colleagues do for a group. */
const worksIn = (chat: Chat) =>
  workbenchOf(chat).tasks.flatMap((task) =>
    task.legs.flatMap(({ assignee, work }) => (work ? [{ colleagueId: assignee.id, task, work }] : [])),
  )

/** What a colleague does for all groups of its owner. */
function bodyOf(world: World, owner: Account, colleagueId: string) {
  const jobs = chatsOf(world)
    .of(owner)
    .flatMap(worksIn)
    .filter((one) => one.colleagueId === colleagueId && one.work.state === 'running')
    .map(({ task }) => ({ label: task.text, status: 'running', kind: 'team', groupTaskId: task.id }))
  const rest = { stream: [], tools: [], processes: [], children: [], servicesUnreadable: false }
  return { inProgress: jobs.length > 0, jobs, ...rest }
}
