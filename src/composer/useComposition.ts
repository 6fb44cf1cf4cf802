import { type KeyboardEvent, useRef } from 'react'
import { composingKeyCode } from '#ui/composingKey.ts'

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
