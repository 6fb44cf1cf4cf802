/*
 * Takes a prompt for a session and either queues it or starts a turn with it. The parameters are
 * checked and the images gathered first, then the session is found or opened. If it is already
 * running, the prompt waits in its queue; otherwise the turn's events are passed on to the caller
 * until it ends.
 */
import { randomUUID } from 'node:crypto'
import type { AudioPart, ImagePart, SessionMessage } from '#agent/render/messages.ts'
import { assistantOf } from '../../assistant/assistantOf.ts'
import type { HistoryReset } from '../../assistant/assistant.ts'
import { mainSessionId, type Session } from '../../assistant/session.ts'
import { contextTokens } from '../../assistant/turn.ts'
import { anyText, count, flag, listOf, object, oneOf, optional, orNull, params, ShapeError, text } from '../../shape.ts'
import { type Call, type Methods, Refusal, streamEnd } from '../method.ts'
import { imageRef } from './images.ts'
import { audioPart, imagePart, storedImage } from './messageParts.ts'
import { world } from './system.ts'

const shortHistory = 8
const compactedShare = 0.3
const inputSource = optional(oneOf('typed', 'audio'))
const permissionMode = oneOf('global-auto')

const runParams = {
  runId: text,
  sessionId: text,
  clientMessageId: optional(text),
  cwd: optional(text),
  prompt: anyText,
  inputSource,
  world,
  lean: optional(oneOf(1)),
  permissionMode,
  images: optional(listOf(imagePart)),
  imageRefs: optional(listOf(imageRef)),
  audio: optional(audioPart),
  editFromUserTurn: optional(count),
  editFromMessageId: optional(text),
  providerId: optional(text),
  model: optional(text),
}

const run = async (call: Call) => {
  const request = params(call, runParams)
  const { computer, emit } = call
  const assistant = assistantOf(computer)
  const { runId, clientMessageId: id = randomUUID(), prompt, audio } = request
  const images = [...(request.images ?? []), ...(request.imageRefs ?? []).map((ref) => storedImage(computer, ref))]
  // An empty prompt is fine beside an image or audio. Checked before `findOrOpen`, so that a
  // refused request opens no session.
  if (!prompt && images.length === 0 && !audio) throw new ShapeError('params.prompt is empty')
  const session = assistant.findOrOpen(request.sessionId, request.world ?? 'code', request.cwd)
  const queued = { id, text: prompt, images, ...(audio && { audio }) }

  // The caller gets "queued" and then the end of its stream; it doesn't follow the turn that is
  // running.
  if (session.run) {
    session.queue.add(queued)
    assistant.queueChanged(session)
    emit({ type: 'queued', id })
    return streamEnd
  }
  const reset = cutForEdit(session, request)
  const turn = assistant.start(session, assistant.messageOf(queued), runId, reset)
  // Awaited because the returned `streamEnd` makes `answer` send "done", which must come after the
  // events.
  await turn.follow((event) => emit({ ...event }), request.lean === 1)
  return streamEnd
}
