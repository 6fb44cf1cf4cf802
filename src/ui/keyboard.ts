export interface KeyboardState {
  open: boolean
  /** How much of the window the keyboard covers now, in px. */
  liveHeight: number
  /** The settled height of the keyboard at this width, 0 until one is known. */
  rememberedHeight: number
}

let keyboardState: KeyboardState = { open: false, liveHeight: 0, rememberedHeight: 0 }
const listeners = new Set<(state: KeyboardState) => void>()

export const getKeyboardState = () => keyboardState

export function subscribeKeyboardState(listener: (state: KeyboardState) => void) {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export function setKeyboardState(next: KeyboardState) {
  const same =
    next.open === keyboardState.open &&
    next.liveHeight === keyboardState.liveHeight &&
    next.rememberedHeight === keyboardState.rememberedHeight
  if (same) return
  keyboardState = next
  for (const listener of listeners) listener(next)
}
