/*
 * Answers the phone calls by checking the shape of their params first and then handing the work to
 * the Phones of the calling computer.
 */
import type { Methods } from '../../../computer/method.ts'
import { object, oneOf, optional, params, ShapeError, text } from '../../../core/shape.ts'
import { phonesOf } from './phones.ts'

export const phoneControlMethods: Methods = {
  'phoneControl.devices': (call) => {
    params(call, {})
    return { devices: phonesOf(call.computer).list }
  },

  'phoneControl.open': (call) => {
    const wanted = params(call, { deviceId: optional(text), sessionId: optional(text) })
    // With neither id no phone would match, and two ids could mean two phones, of which open would
    // take the first in the list.
    if (Object.keys(wanted).length !== 1) throw new ShapeError('params must name a phone or a conversation')
    return phonesOf(call.computer).open(wanted)
  },

  'phoneControl.config.get': (call) =>
    phonesOf(call.computer).configOf(params(call, { sessionId: text }).sessionId),

  'phoneControl.config.set': (call) => {
    const patch = object({ reasoningBudget: oneOf(0, 4096) })
    const request = params(call, { sessionId: text, patch })
    return phonesOf(call.computer).configure(request.sessionId, request.patch)
  },
}
