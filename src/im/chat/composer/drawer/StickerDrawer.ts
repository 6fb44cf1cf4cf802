import type { Clock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import type { KeyboardState } from '#ui/keyboard.ts'

export const slideMs = 240
/** So long the drawer waits for a keyboard that doesn't come. */
const longestReturnMs = 380
/** So long it waits for one that has stopped on its way. */
const stalledMs = 180
const almostPx = 4
const usualKeyboard = 220

interface DrawerView {
  /**
   * "returning": the keyboard comes back, and the drawer holds its place until it is there. "closing": it slides away.
   */
  state: 'closed' | 'open' | 'returning' | 'closing'
}

/** The drawer that takes the place of the on-screen keyboard. */
export class StickerDrawer extends Store<DrawerView> {
  #cancel = () => {}

  constructor(
    private readonly clock: Pick<Clock, 'after'>,
    /** Whether a field that gets the focus brings up a keyboard. */
    private readonly hasKeyboard: () => boolean,
  ) {
    super({ state: 'closed' })
  }

  openStickerDrawer = () => this.#enter('open')

  close = () => {
    if (this.snapshot().state === 'open') this.#slideAway()
  }

  /** The field has the focus, or is about to. */
  closeStickerDrawerToKeyboard = () => {
    const { state } = this.snapshot()
    if (state !== 'open' && state !== 'returning') return
    if (!this.hasKeyboard()) return this.#enter('closed')
    this.#enter('returning')
    this.#cancel = this.clock.after(longestReturnMs, this.#slideAway)
  }

  keyboardChanged = ({ liveHeight, open, rememberedHeight }: KeyboardState) => {
    if (this.snapshot().state !== 'returning' || !open) return
    if (liveHeight >= (rememberedHeight || usualKeyboard) - almostPx) return this.#finishStickerReturn()
    this.#cancel()
    this.#cancel = this.clock.after(stalledMs, this.#finishStickerReturn)
  }

  /** The keyboard is there, or as good as. */
  #finishStickerReturn = () => this.#enter('closed')

  #slideAway = () => {
    this.#enter('closing')
    this.#cancel = this.clock.after(slideMs, () => this.#enter('closed'))
  }

  #enter(state: DrawerView['state']) {
    this.#cancel()
    this.#cancel = () => {}
    this.change({ state })
  }
}
