import { assistantOf } from '../../assistant/assistantOf.ts'
import type { Call, Method, Methods } from '../../computer/method.ts'
import { ShapeError } from '../../core/shape.ts'

/** The same methods, which refuse to look for a conversation on the side of the computer where it isn't. */
export const inItsWorld = (methods: Methods): Methods =>
  Object.fromEntries(Object.entries(methods).map(([name, method]) => [name, checked(method)]))

const checked =
  (method: Method): Method =>
  (call: Call) => {
    const { sessionId, id = sessionId, world } = call.params
    const session = assistantOf(call.computer).find(String(sessionId ?? id))
    if (session && world !== undefined && session.world !== world)
      throw new ShapeError(`the conversation ${session.id} belongs to the world "${session.world}"`)
    return method(call)
  }
