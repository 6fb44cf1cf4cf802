/*
 * Checks a task given during a call and passes it to the call desk of the computer. The fields
 * depend on one another and on the world, which the reader can't express, so those rules are
 * tested before the session is looked up.
 */
import { type Call, world } from '../../../computer/method.ts'
import { oneOf, optional, params, ShapeError, text } from '../../../core/shape.ts'
import { callDeskOf, isDeliveryId, sessionOf } from './CallDesk.ts'

/** A task that somebody gave during a call. */
export function runForCall(call: Call) {
  const request = params(call, {
    runId: text,
    sessionId: text,
    prompt: text,
    callMode: oneOf(true),
    requireExistingSession: oneOf(true),
    callDelivery: optional(oneOf(true)),
    clientMessageId: optional(text),
    cwd: optional(text),
    providerId: optional(text),
    model: optional(text),
    lean: optional(oneOf(1)),
    world,
  })
  const { runId, prompt, callDelivery, clientMessageId: deliveryId, cwd, providerId, model, lean } = request
  // Both or neither: an id needs the flag and the right form, and the flag without an id is
  // refused too.
  if (deliveryId ? !callDelivery || !isDeliveryId(deliveryId) : callDelivery)
    throw new ShapeError('params.callDelivery and a clientMessageId "call:…:…" belong together')
  if (request.world === 'workspace' && (cwd || providerId || model))
    throw new ShapeError('params has no cwd and no model for the workspace')
  // `cwd` is only checked here; it reaches the desk inside `call`, not among the named fields.
  if (request.world !== 'workspace' && !cwd) throw new ShapeError('params.cwd is missing')
  const session = sessionOf(call.computer, request.sessionId)
  return callDeskOf(call.computer).take({ runId, session, prompt, deliveryId }, call, lean === 1)
}
