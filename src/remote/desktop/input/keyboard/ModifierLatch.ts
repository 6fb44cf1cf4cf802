/*
 * Turns single taps into key events and keeps which modifiers are down on the computer. The map of
 * held codes mirrors the downs sent without an up, so every change to it goes with the matching
 * key event.
 */
import { Store } from '#shared/Store.ts'
import { isAllowedKeyCode, type RemoteInput } from '../../protocol/remoteInput.ts'
import type { SoftKey } from './softKeys.ts'

const modifiers = /^(?:Control|Shift|Alt|Meta)(?:Left|Right)$/

/** Held for the next key alone, or until it is tapped again. */
type HeldModifier = 'once' | 'locked'

interface Latch {
  /** By their codes. */
  held: ReadonlyMap<string, HeldModifier>
  locked: boolean
}

/** The drawn keyboard's modifier keys: a thumb can't hold one while it taps another key. */
export class ModifierLatch extends Store<Latch> {
  constructor(private readonly send: (input: RemoteInput) => void) {
    super({ held: new Map(), locked: false })
  }

  toggleModifier(code: string) {
    if (!modifiers.test(code)) return
    const { held, locked } = this.snapshot()
    // A second tap lets go in either state, even under the lock.
    if (held.has(code)) return this.#letGo((other) => other === code)
    this.#key(code, true)
    this.change({ held: new Map(held).set(code, locked ? 'locked' : 'once') })
  }

  toggleLock() {
    const { held, locked } = this.snapshot()
    if (locked) return this.release()
    // Modifiers already held are locked too, or the next key would still drop them.
    this.change({ locked: true, held: new Map([...held.keys()].map((code) => [code, 'locked'])) })
  }

  tap({ code, shifted }: Pick<SoftKey, 'code' | 'shifted'>) {
    if (!isAllowedKeyCode(code)) return
    const { held } = this.snapshot()
    // With a Shift already held none is added; otherwise the up that follows would release a
    // ShiftLeft the user still holds.
    const addsShift = shifted && !held.has('ShiftLeft') && !held.has('ShiftRight')
    if (addsShift) this.#key('ShiftLeft', true)
    this.#key(code, true)
    this.#key(code, false)
    if (addsShift) this.#key('ShiftLeft', false)
    this.#letGo((_, state) => state === 'once')
  }

  release() {
    this.#letGo(() => true)
    this.change({ locked: false })
  }

  #letGo(isMeant: (code: string, state: HeldModifier) => boolean) {
    const { held } = this.snapshot()
    const kept = [...held].filter(([code, state]) => !isMeant(code, state))
    // Nothing matched, so no up is sent and subscribers aren't told.
    if (kept.length === held.size) return
    for (const [code, state] of held) if (isMeant(code, state)) this.#key(code, false)
    this.change({ held: new Map(kept) })
  }

  #key(code: string, down: boolean) {
    this.send({ type: 'key', code, down })
  }
}
