import { type RefObject, useLayoutEffect } from 'react'
import { rememberFocus } from '#ui/layers/focusReturn.ts'

/** Gives the field inside the focus. When that goes with it, what led there has it again. */
export function useFocusMeanwhile(ref: RefObject<HTMLElement | null>) {
  useLayoutEffect(() => {
    const around = ref.current!
    const giveBack = rememberFocus(around)
    const field = around.querySelector<HTMLInputElement | HTMLTextAreaElement>('input, textarea')!
    field.focus({ preventScroll: true })
    if (field.type !== 'date') field.setSelectionRange(field.value.length, field.value.length)
    return () => {
      if (around.contains(document.activeElement)) giveBack()
    }
  }, [ref])
}
