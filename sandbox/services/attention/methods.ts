/*
 * Lists, shows and settles the requests that a computer's assistant holds in its asks. The caller
 * sends back the revision it knows, and an answer counts only if that is still the current one.
 */
import { assistantOf } from '../../assistant/assistantOf.ts'
import { type Methods, Refusal, world } from '../../computer/method.ts'
import {
  anyText,
  count,
  listOf,
  object,
  oneOf,
  optional,
  params,
  ShapeError,
  text,
} from '../../core/shape.ts'

/** Everything that waits for a person, whichever conversation it comes from. */
export const attentionMethods: Methods = {
  'attention.list': (call) => {
    // Called only to check the parameters.
    params(call, { world })
    return { items: assistantOf(call.computer).asks.items }
  },

  'attention.get': (call) => {
    const ask = assistantOf(call.computer).asks.get(params(call, { id: text, world }).id)
    if (!ask) throw new Refusal('没有这条待处理的请求')
    const { item, request } = ask
    // Once a request is settled, only its item is given out.
    return item.state === 'pending' ? { item, request } : { item }
  },

  'attention.answer': (call) => {
    const { id, revision, answer, decision } = params(call, {
      id: text,
      revision: count,
      answer: optional(object({ selected: listOf(text), freeText: optional(anyText) })),
      decision: optional(object({ behavior: oneOf('allow', 'deny'), scope: oneOf('once') })),
      world,
    })
    const { asks } = assistantOf(call.computer)
    const ask = asks.get(id)
    if (!ask) throw new ShapeError(`there is no request ${id}`)
    // An outdated revision leaves the request untouched.
    if (ask.item.revision !== revision) return { accepted: false }
    // An answer goes before a decision; with neither, the request is dismissed.
    if (answer) return { accepted: asks.answer(id, 'question', answer) }
    if (decision) return { accepted: asks.answer(id, 'permission', decision) }
    return { accepted: asks.dismiss(id) }
  },
}
