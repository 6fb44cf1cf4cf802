import { type RefObject, useEffect } from 'react'
import { isEditableElement } from '#ui/editable.ts'
import { hasTouchKeyboard } from '#ui/keyboard/touchKeyboard.ts'
import { type ComposerField, writeOn } from './composerText.ts'

/** Whoever opens a conversation by key wants to write. */
export function useWritingByKeys(field: RefObject<ComposerField | null>) {
  useEffect(() => {
    // Until the first touch any focus counts as visible, and after a field that was written in: a keyboard on the screen
    // would come up by itself.
    if (hasTouchKeyboard() && navigator.userActivation?.isActive === false) return
    const { activeElement } = document
    if (activeElement?.matches(':focus-visible:not([data-tab])') && !isEditableElement(activeElement))
      writeOn(field.current)
  }, [field])
}
