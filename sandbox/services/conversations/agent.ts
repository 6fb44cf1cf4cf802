/*
 * Starts assistant turns, streams their events to the caller, and reads or changes what hangs on a
 * session's turn: its questions, its queue and its fusion setting. Both run methods check their
 * params, bring images to one form and end in `run`, which queues the message behind a running
 * turn or starts a turn and follows it. Sessions come from the assistant of the calling computer,
 * which is the state these methods share with the delivery, queue and session methods.
 */
import { randomUUID } from 'node:crypto'
import { assistantOf } from '../../assistant/assistantOf.ts'
import type { ImagePart } from '../../assistant/messages.ts'
import { mainSessionId, type Session } from '../../assistant/session.ts'
import { type Call, type Methods, Refusal, streamEnd, world } from '../../computer/method.ts'
import {
  anyText,
  count,
  flag,
  listOf,
  object,
  oneOf,
  optional,
  orNull,
  params,
  ShapeError,
  text,
} from '../../core/shape.ts'
import { callDeskOf } from '../calls/host/CallDesk.ts'
import { runForCall } from '../calls/host/run.ts'
import { claudeTurnOf } from '../claude/ClaudeSessions.ts'
import { imageRef } from './images.ts'
import { audioPart, imagePart, storedImage } from './messageParts.ts'

const inputSource = optional(oneOf('typed', 'audio'))

const runParams = {
  runId: text,
  sessionId: text,
  clientMessageId: optional(text),
  cwd: optional(text),
  prompt: anyText,
  inputSource,
  world,
  lean: optional(oneOf(1)),
  permissionMode: oneOf('global-auto'),
  audio: optional(audioPart),
  editFromUserTurn: optional(count),
  editFromMessageId: optional(text),
  providerId: optional(text),
  model: optional(text),
}

/** The turns of the assistant: begun, followed, answered and stopped. */
export const agentMethods: Methods = {
  'agent.run': (call) => {
    // A call with `callMode` leaves before `params` is reached, so `runParams` is not applied to
    // it here.
    if (call.params.callMode) return runForCall(call)
    const { images = [], ...request } = params(call, { ...runParams, images: optional(listOf(imagePart)) })
    return run(call, request, images)
  },

  'agent.runWithImageRefs': (call) => {
    // `storedImage` throws for a reference whose upload is not complete or whose hash differs, so
    // a bad one stops the request before `run` opens a session.
    const { imageRefs, ...request } = params(call, { ...runParams, imageRefs: listOf(imageRef) })
    return run(
      call,
      request,
      imageRefs.map((ref) => storedImage(call.computer, ref)),
    )
  },

  'agent.subscribe': async (call) => {
    const { sessionId, lean } = params(call, {
      sessionId: text,
      lean: optional(oneOf(1)),
      colleagueId: optional(text),
      world,
    })
    const native = claudeTurnOf(call.computer, sessionId)
    // What is told already comes before anything else happens.
    if (native) await native.follow(call.emit)
    // This waits until the native turn, if there is one, has been followed to its end. With no
    // session or no run there is nothing to await, and the stream ends at once.
    await assistantOf(call.computer)
      .find(sessionId)
      ?.run?.follow(telling(call), lean === 1)
    return streamEnd
  },

  'agent.status': (call) => {
    const { sessionId } = params(call, { sessionId: text, world })
    // An unknown session gets the same answer as an idle one.
    const turn = assistantOf(call.computer).find(sessionId)?.run
    return turn ? { inProgress: true, runId: turn.id } : { inProgress: false }
  },

  'agent.runningSessions': (call) => {
    const request = params(call, { world })
    // Idle sessions yield an empty list, which `flatMap` drops. Without a `world` in the request,
    // running turns of both worlds are listed.
    return assistantOf(call.computer).sessions.flatMap(
      ({ run: turn, id, world: place, title, colleagueId }) =>
        turn && (!request.world || request.world === place)
          ? [{ runId: turn.id, sessionId: id, world: place, title, ...(colleagueId && { colleague: title }) }]
          : [],
    )
  },

  'agent.abort': async (call) => {
    const { runId, sessionId, holdQueue } = params(call, {
      runId: text,
      sessionId: optional(text),
      holdQueue: optional(flag),
      world,
    })
    const assistant = assistantOf(call.computer)
    // The call desk hears of the abort before the session lookup, so it is told even when no
    // session matches and the answer is null.
    callDeskOf(call.computer).abort(runId)
    // A match on `sessionId` alone doesn't stop anything: asked to abort run r1 while the session
    // already runs r2, the code leaves r2 going and only reports the queue.
    const session = assistant.sessions.find(({ id, run: turn }) => turn?.id === runId || id === sessionId)
    if (!session) return null
    // A missing `holdQueue` counts as true; only an explicit false is passed on as false.
    if (session.run?.id === runId) await assistant.stop(session, holdQueue !== false)
    return call.computer.old ? null : session.queue.state()
  },

  'agent.permission': (call) => {
    const { permissionId, decision } = params(call, {
      permissionId: text,
      decision: object({ behavior: oneOf('allow', 'deny'), scope: oneOf('once', 'session', 'always') }),
      world,
    })
    assistantOf(call.computer).asks.answer(permissionId, 'permission', decision)
  },

  'agent.answer': (call) => {
    const { questionId, ...answer } = params(call, {
      questionId: text,
      selected: listOf(text),
      freeText: optional(anyText),
      images: optional(listOf(imagePart)),
      world,
    })
    assistantOf(call.computer).asks.answer(questionId, 'question', answer)
  },

  'agent.compact': async (call) => {
    const { sessionId } = params(call, { sessionId: text, providerId: text, model: text, world })
    const session = assistantOf(call.computer).find(sessionId)
    return session ? assistantOf(call.computer).compact(session) : null
  },

  'fusion.get': (call) => {
    const { sessionId } = params(call, { sessionId: text, world })
    if (call.computer.client === 'cli') return { supported: false }
    return {
      supported: true,
      fusion: assistantOf(call.computer).find(sessionId)?.fusion ?? null,
      localOptions: [],
    }
  },

  'fusion.set': (call) => {
    const { sessionId, fusion } = params(call, {
      sessionId: text,
      fusion: orNull(
        object({
          models: listOf(object({ providerId: optional(text), model: text, label: optional(text) })),
          maxRounds: oneOf(1, 2, 3, 4, 5),
        }),
      ),
      world,
    })
    // Setting fusion opens the session if it isn't there yet. A null clears the setting, and
    // `fusion.get` then answers null as it does for an unknown session.
    const session = assistantOf(call.computer).findOrOpen(sessionId, 'code')
    session.fusion = fusion
    return { fusion }
  },
}

/**
 * Derived from `runParams`, so a field added there reaches `run` without a second declaration.
 */
type RunRequest = ReturnType<typeof params<typeof runParams>>

async function run(call: Call, request: RunRequest, images: ImagePart[]) {
  const { runId, sessionId, clientMessageId, prompt, audio, cwd, lean } = request
  // An empty prompt is accepted as long as an image or audio comes with it.
  if (!prompt && images.length === 0 && !audio) throw new ShapeError('params has nothing to say')
  const assistant = assistantOf(call.computer)
  const place = request.world ?? (sessionId === mainSessionId ? 'workspace' : 'code')
  const session = assistant.findOrOpen(sessionId, place, cwd)
  const { renames } = call.computer.account.plain
  // With `renames` set the client's id is ignored and a random one used; otherwise the client's id
  // is kept if it sent one.
  const id = (renames ? undefined : clientMessageId) ?? randomUUID()
  const message = { id, text: prompt, images, ...(audio && { audio }) }
  // Worked out before `asked` grows or a turn starts, so an edit of a message that is gone throws
  // without either having happened.
  const cutIndex = placeOfEdited(session, request)
  // The mark makes the first delivery of this id count as new: `deliver` removes it and skips its
  // checks for duplicates.
  session.asked.add(id)

  if (session.run) {
    // An edit can't wait in the queue, because only `message` is stored there and the cut index
    // would be lost. The test is against undefined since 0, the first message, is a valid index.
    if (cutIndex !== undefined) throw new Refusal('还有一轮在运行，停下来再修改')
    session.queue.add(message)
    assistant.queueChanged(session)
    call.emit({ type: 'queued', id })
    return streamEnd
  }
  const turn = assistant.start(session, assistant.messageOf(message), { runId, cutIndex })
  await turn.follow(telling(call), lean === 1)
  return streamEnd
}

/**
 * Emits a shallow copy, so setting a field on the emitted object doesn't change the event the turn
 * handed over.
 */
const telling =
  ({ emit }: Call) =>
  (event: object) =>
    emit({ ...event })

/** Where the message stands that the user wrote anew; it and all after it go. */
function placeOfEdited({ messages }: Session, { editFromMessageId, editFromUserTurn }: RunRequest) {
  const byId = messages.findIndex(({ id }) => id === editFromMessageId)
  if (byId >= 0) return byId
  if (editFromUserTurn === undefined && editFromMessageId === undefined) return undefined
  // Holds the positions of the user's messages: roles user, assistant, user, assistant give [0,
  // 2], so `editFromUserTurn` 1 cuts at index 2.
  const turns = messages.flatMap(({ role }, i) => (role === 'user' ? [i] : []))
  // With an unknown id and no turn number, `turns.length` points one past the end, which gives
  // undefined and so the refusal.
  const byTurn = turns[editFromUserTurn ?? turns.length]
  if (byTurn === undefined) throw new Refusal('这条消息已经不在了')
  return byTurn
}
