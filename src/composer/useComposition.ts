import { type KeyboardEvent, useRef } from 'react'

/** The key code of every key press that an input method takes. */
const composingKeyCode = 229

/** Knows whether an input method takes the keys of a field. The handlers belong on the field. */
export function useComposition() {
  const isComposing = useRef(false)
  return {
    takes: ({ keyCode }: KeyboardEvent) => isComposing.current || keyCode === composingKeyCode,
    handlers: {
      onCompositionStart: () => {
        isComposing.current = true
      },
      onCompositionEnd: () => {
        isComposing.current = false
      },
    },
  }
}
