/*
 * Reports what colleagues and bots are doing at the moment, once over HTTP for a group and once as
 * a method of a colleague's own computer. Both start from the works kept on the workbench of a
 * chat, keep the live ones and let sessionOf turn them into a session. The endpoint answers in
 * three depths: the whole group, one colleague's tasks, and the full session for the account that
 * has the colleague in its roster. The method has no group to go by and gathers from all chats of
 * the account.
 */
import { type Methods, Refusal } from '../../computer/method.ts'
import { type Endpoints, signedIn } from '../../core/endpoint.ts'
import { anyText, object, oneOf, optional, params, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { colleaguesOf, rosterOf } from '../colleagues/state.ts'
import { botRuntimesOf } from '../messaging/botRuntimes.ts'
import { type Chat, chatsOf } from '../messaging/Chats.ts'
import { ownerOfBot } from '../people/bots.ts'
import { phaseOf, sessionOf } from './liveSession.ts'
import { participantAt, participantsOf } from './participants.ts'
import type { GroupChat, Work } from './records.ts'
import { cardOf, groupOf, workbenchOf } from './state.ts'
import { isActive, isLive } from './work.ts'

export const activityEndpoints: Endpoints = {
  'GET /app/im/workbench-activity': signedIn(
    { query: object({ conv: text, colleagueId: optional(text), workbenchId: optional(anyText) }) },
    (visit) => {
      const { account, query, world } = visit
      const { colleagueId, conv, workbenchId } = query
      const chat = groupOf(visit, conv)
      // Work whose card can no longer be found is left out everywhere below. Without a workbenchId
      // the cards of every workbench count.
      const works = workbenchOf(chat).works.filter(({ cardId }) => {
        const card = cardOf(chat, cardId)
        return card && (workbenchId === undefined || card.workbenchId === workbenchId)
      })
      const running = works.filter(isLive)
      // A worker who is live on two cards appears once in workingIds but twice in runningResults,
      // once for each card.
      const about = {
        workingIds: [...new Set(running.map(({ worker }) => worker))],
        runningResults: running.map(({ cardId, worker }) => ({ colleagueId: worker, resultId: cardId })),
        queuedResults: works
          .filter(({ state }) => state === 'pending')
          .map(({ cardId }) => ({ resultId: cardId })),
        botActivities: botActivities(world, chat, works),
      }
      if (!colleagueId) {
        const summaries = chat.group.agents.map(({ colleagueId: id }) => ({
          id,
          background: about.workingIds.includes(id),
        }))
        return { ...about, summaries }
      }
      // This takes isActive where the lists above take isLive. An open question decides the status
      // before the state does, and the prefix of the card id tells a task from a result.
      const tasks = works
        .filter((work) => work.worker === colleagueId && isActive(work))
        .map(({ cardId, questionId, request, state }) => ({
          id: cardId,
          kind: cardId.startsWith('wb-') ? 'workbench' : 'result',
          label: request,
          status: questionId ? 'awaiting' : state,
          steps: ['think', 'read', 'edit'],
          children: [],
        }))
      const own = rosterOf(account).find(({ id }) => id === colleagueId)
      // Somebody else's colleague shows its tasks only; the session and its binding go to the
      // account whose roster has it.
      if (!own) return { ...about, tasks }
      const { hostId, sessionId } = own
      return {
        ...about,
        tasks,
        owner: true,
        body: sessionOf(running.filter(({ worker }) => worker === colleagueId)),
        binding: { sessionId, accountId: account.id, hostId },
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
    // The id and the session must belong to the same colleague, and the account and host must be
    // those of the computer that is called. Any mismatch gets the same refusal.
    const colleague = colleaguesOf(call.computer).find((one) => one.id === id && one.sessionId === sessionId)
    if (!colleague || accountId !== account.id || hostId !== device) throw new Refusal('没有这位同事')
    const works = chatsOf(call.sandbox)
      .of(account)
      .flatMap((chat: Chat) => workbenchOf(chat).works)
      .filter((work) => work.worker === id && isLive(work))
    return { version: 1, ...sessionOf(works) }
  },
}

/** What the bots of a group are doing, as coarsely as their programs tell it. */
function botActivities(world: World, chat: GroupChat, works: readonly Work[]) {
  // Participants who yield an empty list vanish from the answer: people and colleagues, because
  // their own works stay empty, and bots without live work or a known owner.
  return participantsOf(world, chat).flatMap(({ id, kind, name }) => {
    const own = works.filter(({ worker }) => kind === 'bot' && participantAt(worker).id === id)
    const live = own.find(isLive)
    const owner = ownerOfBot(world, name)
    if (!live || !owner) return []
    // Without a matching runtime, engine and effort stay undefined and the bot is still listed.
    const { effort, engine } = botRuntimesOf(owner).find(({ botId }) => botId === id) ?? {}
    // Subagents are counted at step 5 alone, the step for which phaseOf names the subagent phase.
    return {
      botId: id,
      colleagueId: `bot:${id}`,
      ...phaseOf(live),
      startedAt: live.startedAt,
      engine,
      effort,
      subagents: live.step === 5 ? 2 : 0,
      queuedCount: own.filter(({ state }) => state === 'pending').length,
    }
  })
}
