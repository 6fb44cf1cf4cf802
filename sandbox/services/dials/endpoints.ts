/*
 * Answers an account's requests about its own telephone calls. Handlers look the call up by the id
 * in the path, and those that change it first check that its state allows this, refusing with 409
 * otherwise. What they change is the call object itself, which the loop in PhoneService goes on
 * playing, and the reply carries the call's view.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anyText, object, oneOf, text } from '../../core/shape.ts'
import type { PhoneCall } from './PhoneCall.ts'
import { phoneServiceOf } from './PhoneService.ts'

/** The service has a form of its own for refusals, and sends the call along. */
const refusal = (status: 400 | 404 | 409, type: string, message: string, call?: PhoneCall) =>
  new Decline(status, message, undefined, { error: { type, message }, ...(call && { dial: call.view }) })

/**
 * Searches the calls of the signed-in account alone, so the id of somebody else's call gets the
 * same 404 as an unknown one.
 */
function callOf({ account, path }: SignedInVisit<unknown, unknown>) {
  const call = phoneServiceOf(account).calls.find(({ dial }) => dial.id === path.id)
  if (!call) throw refusal(404, 'not_found', '没有这通电话')
  return call
}

/**
 * Words of nothing but spaces are refused; others are passed on untrimmed. Handlers call this
 * before they look at the call's state, so a blank text gets 400 even when the call is over.
 */
const filled = (words: string) => {
  if (!words.trim()) throw refusal(400, 'invalid_request', '要说的话是空的')
  return words
}

export const dialEndpoints: Endpoints = {
  'GET /v1/aiccs/dials/:id': signedIn({}, (visit) => ({ dial: callOf(visit).view })),

  'POST /v1/aiccs/dials/:id/hangup': signedIn({}, (visit) => {
    const call = callOf(visit)
    // A scheduled call passes this check, so that one without a callId gets the more exact refusal
    // below.
    if (!call.isOn && call.dial.status !== 'scheduled')
      throw refusal(409, 'call_over', '这通电话已经结束了', call)
    if (!call.dial.callId) throw refusal(409, 'not_dialled', '这通电话还没拨出', call)
    call.dial.hangup = true
    return { dial: call.view }
  }),

  'POST /v1/aiccs/dials/:id/say': signedIn(
    { body: object({ text: anyText, by: oneOf('owner') }) },
    (visit) => {
      const call = callOf(visit)
      const words = filled(visit.body.text)
      if (!call.isTalking) throw refusal(409, 'not_in_call', '电话还没接通,接通后才能插话', call)
      call.addLine(words, visit.body.by)
      return { dial: call.view }
    },
  ),

  'POST /v1/aiccs/dials/:id/answer': signedIn(
    { body: object({ questionId: text, text: anyText, by: oneOf('owner') }) },
    (visit) => {
      const call = callOf(visit)
      const words = filled(visit.body.text)
      // With no question pending the left side is undefined, so a late answer is refused as well
      // as one to an earlier question.
      if (call.dial.pendingQuestion?.id !== visit.body.questionId)
        throw refusal(409, 'question_closed', '这个问题已经回答过了', call)
      call.answer(words, visit.body.by)
      return { dial: call.view }
    },
  ),

  /** Also for the calls that would follow one that nobody has answered. */
  'POST /v1/aiccs/dials/:id/cancel': signedIn({}, (visit) => {
    const call = callOf(visit)
    if (call.isOn) throw refusal(409, 'already_dialled', '电话已经拨出去了;要结束请挂断', call)
    // Once a call has ended unanswered, its planned retry is what can still be cancelled. The
    // reply shows the call that was asked for, even when the retry was the one cancelled.
    const waiting = [call, call.next].find((one) => one?.dial.status === 'scheduled')
    if (!waiting) throw refusal(409, 'call_over', '这通电话已经结束了,没有可以取消的', call)
    phoneServiceOf(visit.account).cancel(waiting)
    return { dial: call.view }
  }),
}
