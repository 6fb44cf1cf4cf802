import { type Methods, world } from '../../computer/method.ts'
import { params } from '../../core/shape.ts'
import { colleaguesOf } from './state.ts'

export const colleagueMethods: Methods = {
  'colleagues.list': (call) => {
    params(call, { world })
    return { colleagues: colleaguesOf(call.computer) }
  },
}
