import { Listeners } from '#shared/Listeners.ts'

export interface KeyboardState {
  open: boolean
  /** How much of the window the keyboard covers now, in px. */
  liveHeight: number
  /** The settled height of the keyboard at this width, 0 until one is known. */
  rememberedHeight: number
}

let keyboardState: KeyboardState = { open: false, liveHeight: 0, rememberedHeight: 0 }
const listeners = new Listeners<[KeyboardState]>()

export const getKeyboardState = () => keyboardState

export const subscribeKeyboardState = listeners.add

export function setKeyboardState(next: KeyboardState) {
  const same =
    next.open === keyboardState.open &&
    next.liveHeight === keyboardState.liveHeight &&
    next.rememberedHeight === keyboardState.rememberedHeight
  if (same) return
  keyboardState = next
  listeners.tell(next)
}
