/*
 * Answers with the colleagues of the called computer; `world` is checked for its shape but doesn't
 * narrow the list.
 */
import { colleaguesOf } from '../../assistant/colleagues.ts'
import { params } from '../../shape.ts'
import type { Methods } from '../method.ts'
import { world } from './system.ts'

export const colleagueMethods: Methods = {
  'colleagues.list': (call) => {
    params(call, { world })
    return { colleagues: colleaguesOf(call.computer) }
  },
}
