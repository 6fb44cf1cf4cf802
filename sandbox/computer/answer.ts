/*
 * Takes a command from its raw message to its reply. The message is checked for its shape, the
 * method looked up in the sandbox's services, and a prepared refusal wins over running it. Events
 * go out through `emit` while the method runs; what it returns or throws then decides the one
 * closing reply, under the same id.
 */
import { anyText, object, record, ShapeError, text } from '../core/shape.ts'
import type { World } from '../core/world.ts'
import type { Computer } from './computer.ts'
import { BytesResult, type Call, Refusal, streamEnd } from './method.ts'
import { oldMethods } from './oldMethods.ts'
import { checkWorld } from './worlds.ts'

type Reply = (message: Record<string, unknown>, bytes?: Uint8Array) => void

const readCommand = object({ id: text, method: anyText, params: record })

/** Lets a computer carry out one command and sends its answer, or its events and its end. */
export async function answer(
  computer: Computer,
  message: Record<string, unknown>,
  bytes: Uint8Array | undefined,
  sandbox: World,
  reply: Reply,
) {
  const { faults, services } = sandbox
  const { methods } = services
  const { id, method, params } = readCommand(message, 'command')
  const fault = (what: string) => faults.note(`command ${method}`, what, computer.account.name)
  const refuse = (error: string) => reply({ id, ok: false, error })

  // `hasOwn` keeps a name such as "toString" from finding something inherited by the table.
  const run = Object.hasOwn(methods, method) ? methods[method] : undefined
  if (!run) fault('unknown method')
  if (!run || (computer.old && !oldMethods.has(method))) return refuse(`Unknown method: ${method}`)

  const refusal = computer.refusals.get(method)
  if (refusal) return refuse(refusal)

  const call: Call = {
    id,
    method,
    params,
    computer,
    sandbox,
    emit: (event) => reply({ id, event }),
    ...(bytes && { bytes }),
  }
  try {
    // Stands inside the try, so that what it throws reaches the phone as a refusal too.
    checkWorld(method, params.world, computer.isCloud)
    const result = await run(call)
    if (result === streamEnd) reply({ id, done: true })
    else if (result instanceof BytesResult) reply({ id, ok: true, result: result.result }, result.bytes)
    else reply({ id, ok: true, result: result ?? null })
  } catch (error) {
    // A `Refusal` is an expected answer and isn't noted as a fault; both kinds are still told to
    // the phone.
    if (!(error instanceof Refusal)) fault(error instanceof ShapeError ? error.message : String(error))
    refuse(error instanceof Error ? error.message : String(error))
  }
}
