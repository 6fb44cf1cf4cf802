import { randomUUID } from 'node:crypto'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anyText, listOf, object, oneOf, optional, record, ShapeError, text } from '../../core/shape.ts'
import { choice, choose } from './choices.ts'
import { attachmentsOf, type GroupChat, groupOf, type Space, tellOf, workbenchOf } from './state.ts'

const longestName = 40
const icon = oneOf('briefcase', 'plane', 'compass', 'sparkles', 'rocket', 'home', 'code', 'book')

export const spaceEndpoints: Endpoints = {
  'GET /app/im/workbenches': signedIn({ query: object({ conv: text }) }, (visit) =>
    spacesIn(groupOf(visit, visit.query.conv)),
  ),
  'POST /app/im/workbenches': signedIn({ body: record }, (visit) => choose(visit, visit.body, 'op', orders)),

  /** Tells how things stand; it carries nothing out. */
  'POST /app/im/workbench-assistant': signedIn(
    {
      body: object({
        conv: text,
        workbenchId: optional(text),
        question: anyText,
        history: listOf(object({ role: oneOf('assistant', 'user'), text })),
        fileIds: optional(listOf(text)),
        locale: text,
      }),
    },
    (visit) => {
      const { conv, fileIds, locale, question, workbenchId = '' } = visit.body
      const chat = groupOf(visit, conv)
      if (!question.trim() && attachmentsOf(visit, fileIds).length === 0)
        throw new ShapeError('a question needs words or files')
      const snapshot = snapshotOf(visit, chat, spaceOf(visit, chat, workbenchId))
      const { openTasks, results, spaceName } = snapshot
      const answer = locale.startsWith('en')
        ? `${spaceName}: ${openTasks} open tasks, ${results} results.`
        : `${spaceName}：${openTasks} 项未完成的任务，${results} 项成果。`
      return { answer, generatedAt: visit.world.clock.now(), snapshot, actions: [] }
    },
  ),
}

const named = object({ conv: text, name: text, icon })

const orders = {
  create: choice(named, (visit, { conv, icon, name }) => {
    const chat = groupOf(visit, conv)
    const now = visit.world.clock.now()
    const space = { id: `ws-${randomUUID()}`, name: checkName(name), icon, createdAt: now, updatedAt: now }
    workbenchOf(chat).spaces.push(space)
    tellOf(visit, chat, 'workbenches')
    const { workbenches } = spacesIn(chat)
    return { workbenches, workbench: workbenches.at(-1) }
  }),

  rename: choice(object({ conv: text, id: anyText, name: text, icon }), (visit, { conv, icon, id, name }) => {
    const chat = groupOf(visit, conv)
    const updatedAt = visit.world.clock.now()
    Object.assign(spaceOf(visit, chat, id), { name: checkName(name), icon, updatedAt })
    tellOf(visit, chat, 'workbenches')
    return spacesIn(chat)
  }),

  /** What it holds goes with it. */
  delete: choice(object({ conv: text, id: text }), (visit, { conv, id }) => {
    const chat = groupOf(visit, conv)
    const space = spaceOf(visit, chat, id)
    const bench = workbenchOf(chat)
    bench.spaces = bench.spaces.filter((other) => other !== space)
    bench.results = bench.results.filter(({ workbenchId }) => workbenchId !== id)
    bench.tasks = bench.tasks.filter(({ done, workbenchId }) => done || workbenchId !== id)
    tellOf(visit, chat, 'workbenches')
    return spacesIn(chat)
  }),
}

function checkName(name: string) {
  if (name !== name.trim() || name.length > longestName)
    throw new ShapeError(`body.name must be trimmed, of ${longestName} characters at most`)
  return name
}

function spaceOf({ say }: SignedInVisit, chat: GroupChat, id: string) {
  const space = workbenchOf(chat).spaces.find((candidate) => candidate.id === id)
  if (!space) throw new Decline(404, say('工作台不存在', 'No such workbench'))
  return space
}

function contentsOf(chat: GroupChat, { id }: Space) {
  const { results, tasks } = workbenchOf(chat)
  const here = tasks.filter(({ workbenchId }) => workbenchId === id)
  const works = here.flatMap(({ legs }) => legs.flatMap(({ work }) => work ?? []))
  return {
    results: results.filter(({ workbenchId }) => workbenchId === id),
    open: here.filter(({ done }) => !done),
    done: here.filter(({ done }) => done),
    running: works.filter(({ state }) => state === 'running'),
    awaiting: works.filter(({ state }) => state === 'awaiting'),
  }
}

function spacesIn(chat: GroupChat) {
  const workbenches = workbenchOf(chat).spaces.map((space, position) => {
    const { open, results, running } = contentsOf(chat, space)
    return {
      ...space,
      conv: chat.id,
      isDefault: space.id === '',
      position,
      resultCount: results.length,
      openTaskCount: open.length,
      runningCount: running.length,
    }
  })
  return { workbenches }
}

function snapshotOf({ world }: SignedInVisit, chat: GroupChat, space: Space) {
  const { awaiting, done, open, results, running } = contentsOf(chat, space)
  const yesterday = world.clock.now() - 86_400_000
  const comments = results.flatMap((result) => result.comments)
  return {
    spaceName: space.name,
    openTasks: open.length,
    doneTasks: done.length,
    results: results.length,
    runningAgents: running.length,
    awaitingApprovals: awaiting.length,
    recentComments: comments.filter(({ createdAt }) => createdAt > yesterday).length,
  }
}
