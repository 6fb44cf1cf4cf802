import { unseal } from '../cipher.ts'
import { answer } from '../computer/answer.ts'
import { sendArgs, sendMessage } from '../messaging.ts'
import { object, type Reader, record, ShapeError, text } from '../shape.ts'
import type { World } from '../world.ts'
import type { Frame, Phone } from './phone.ts'
import { computersRegion } from './relay.ts'

interface FrameKind {
  read: Reader<unknown>
  take(frame: never, phone: Phone, world: World): void | Promise<void>
}

/** What a phone may send, beside the type `t`, and what the relay does with it. */
const kind = <Fields>(
  read: Reader<Fields>,
  take: (frame: Fields, phone: Phone, world: World) => void | Promise<void>,
): FrameKind => ({ read, take })

const kinds: Record<string, FrameKind> = {
  ping: kind(object({}), (_, phone) => phone.send({ t: 'pong' })),

  'to-host': kind(object({ host: text, payload: text }), async ({ host, payload }, phone, world) => {
    const { account } = phone
    if (account.approval !== 'approved' || phone.region !== computersRegion) return
    const computer = account.computers.find(({ device }) => device === host)
    if (!computer?.online) return
    const { message, bytes } = unsealStrictly(account.key, payload)
    await answer(computer, message, bytes, world.faults, (reply, body) =>
      world.relay.fromHost(computer, reply, body),
    )
  }),

  'rename-host': kind(object({ device: text, name: text }), ({ device, name }, { account }) => {
    if (name !== name.trim() || name.length > 64)
      throw new ShapeError('name must be trimmed, of at most 64 characters')
    account.computers.find((computer) => computer.device === device)?.change({ name })
  }),

  'forget-host': kind(object({ device: text }), ({ device }, { account }, world) => {
    const at = account.computers.findIndex((computer) => computer.device === device)
    if (at >= 0) account.computers.splice(at, 1)
    world.relay.sendHosts(account)
  }),

  'im-send': kind(object({ id: text, args: record }), ({ id, args }, phone, world) => {
    if (args.id !== id) throw new ShapeError('args.id must be the id of the frame')
    const sent = sendMessage(world, phone.account, sendArgs(args, 'args'))
    phone.send(
      'error' in sent ? { t: 'im-err', id, retryable: false, ...sent } : { t: 'im-ack', id, ...sent },
    )
  }),
}

function unsealStrictly(key: Buffer, payload: string) {
  try {
    return unseal(key, payload)
  } catch (error) {
    throw new ShapeError(error instanceof Error ? error.message : String(error))
  }
}

/** Handles one frame of a phone. What isn't known, or isn't well formed, is noted as a fault and left unanswered. */
export async function takeFrame(data: string, phone: Phone, world: World) {
  let type = '?'
  try {
    const { t, ...fields }: Partial<Frame> = record(JSON.parse(data), 'frame')
    type = String(t)
    const known = Object.hasOwn(kinds, type) ? kinds[type] : undefined
    if (!known) throw new ShapeError('unknown frame')
    await known.take(known.read(fields, 'frame') as never, phone, world)
  } catch (error) {
    world.faults.note(
      `frame ${type}`,
      error instanceof Error ? error.message : String(error),
      phone.account.name,
    )
  }
}
