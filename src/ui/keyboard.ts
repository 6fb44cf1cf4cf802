export interface KeyboardState {
  open: boolean
  /** How much of the window the keyboard covers now, in px. */
  liveHeight: number
  /** The settled height of the keyboard at this width, 0 until one is known. */
  rememberedHeight: number
}

let state: KeyboardState = { open: false, liveHeight: 0, rememberedHeight: 0 }
const listeners = new Set<(state: KeyboardState) => void>()

export const getKeyboardState = () => state

export function subscribeKeyboardState(listener: (state: KeyboardState) => void) {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export function setKeyboardState(next: KeyboardState) {
  const same =
    next.open === state.open &&
    next.liveHeight === state.liveHeight &&
    next.rememberedHeight === state.rememberedHeight
  if (same) return
  state = next
  for (const listener of listeners) listener(next)
}
