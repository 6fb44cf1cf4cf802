import { type RefObject, useEffect } from 'react'
import { isEditableElement } from '#ui/editable.ts'
import { type ComposerField, writeOn } from './composerText.ts'

/** Whoever opens a conversation by key wants to write. */
export function useWritingByKeys(field: RefObject<ComposerField | null>) {
  useEffect(() => {
    const { activeElement } = document
    if (activeElement?.matches(':focus-visible:not([data-tab])') && !isEditableElement(activeElement))
      writeOn(field.current)
  }, [field])
}
