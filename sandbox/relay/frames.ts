import { type Reader, record, ShapeError } from '../core/shape.ts'
import type { World } from '../core/world.ts'
import { disturbanceOf, type Frame, type Phone } from './phone.ts'

interface FrameKind {
  read: Reader<unknown>
  take(frame: never, phone: Phone, world: World): void | Promise<void>
}

/** What phones may send, by its type `t`. */
export type Frames = Record<string, FrameKind>

/** Reads the fields beside `t`, and says what the relay does with them. */
export const frame = <Fields>(
  read: Reader<Fields>,
  take: (frame: Fields, phone: Phone, world: World) => void | Promise<void>,
): FrameKind => ({ read, take })

/** Handles one frame of a phone. What isn't known, or isn't well formed, is noted as a fault and left unanswered. */
export async function takeFrame(data: string, phone: Phone, world: World) {
  if (world.clock.now() < disturbanceOf(phone.account).deafUntil) return
  const { frames } = world.services
  let type = '?'
  try {
    const { t, ...fields }: Partial<Frame> = record(JSON.parse(data), 'frame')
    type = String(t)
    const known = Object.hasOwn(frames, type) ? frames[type] : undefined
    if (!known) throw new ShapeError('unknown frame')
    await known.take(known.read(fields, 'frame') as never, phone, world)
  } catch (error) {
    const what = error instanceof Error ? error.message : String(error)
    world.faults.note(`frame ${type}`, what, phone.account.name)
  }
}
