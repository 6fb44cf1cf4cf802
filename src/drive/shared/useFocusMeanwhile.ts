import { type RefObject, useLayoutEffect } from 'react'
import { isComposingKey } from '#ui/composingKey.ts'
import { rememberFocus } from '#ui/layers/focusReturn.ts'

/**
 * Gives the field inside the focus. When that goes with it, what led there has it again. With `isInPlace` Tab goes on
 * from there too, for the field stands where that does.
 */
export function useFocusMeanwhile(ref: RefObject<HTMLElement | null>, isInPlace = false) {
  useLayoutEffect(() => {
    const around = ref.current!
    const giveBack = rememberFocus(around)
    const field = around.querySelector<HTMLInputElement | HTMLTextAreaElement>('input, textarea')!
    field.focus({ preventScroll: true })
    if (field.type !== 'date') field.setSelectionRange(field.value.length, field.value.length)
    const left = new AbortController()
    const pressed = (event: KeyboardEvent) =>
      isInPlace && event.key === 'Tab' && !isComposingKey(event) && giveBack()
    around.addEventListener('keydown', pressed, { signal: left.signal })
    return () => {
      left.abort()
      if (around.contains(document.activeElement)) giveBack()
    }
  }, [ref, isInPlace])
}
