/*
 * Maps keys pressed anywhere in the window to actions of the pad.
 */
import { useContext, useEffect, useEffectEvent } from 'react'
import { isComposingKey } from '#ui/composingKey.ts'
import { isEditableElement } from '#ui/editable.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { confirmDialogOpen } from '#ui/layers/confirmDialog.tsx'
import type { SketchPad } from '../pad/SketchPad.ts'

/** What the keys do wherever the focus is, as long as the pad is in sight and nothing lies over it. */
export function usePadKeys(pad: SketchPad, stepOut: () => void) {
  const isShown = useContext(PaneActiveContext)
  // As an effect event it sees the latest props and context, though the listener is added only
  // once.
  const press = useEffectEvent((event: KeyboardEvent) => {
    if (!isShown || isComposingKey(event) || confirmDialogOpen || pad.snapshot().busy) return
    const action = event.key === 'Escape' ? stepOut : actionOf(event, pad)
    if (!action) return
    event.preventDefault()
    event.stopPropagation()
    action()
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => press(event)
    // Listens in the capture phase, before the focused element gets the key.
    window.addEventListener('keydown', listener, true)
    return () => window.removeEventListener('keydown', listener, true)
  }, [])
}

/**
 * Returns the method itself, to be called without its pad, so these must work without a receiver.
 */
function actionOf({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent, pad: SketchPad) {
  const { activeElement } = document
  // A text field keeps its own undo and deleting. Escape doesn't come through here, so it works
  // there too.
  if (isEditableElement(activeElement)) return undefined
  if (ctrlKey || metaKey) {
    const letter = key.toLowerCase()
    if (letter === 'y' || (letter === 'z' && shiftKey)) return pad.redo
    return letter === 'z' ? pad.undo : undefined
  }
  // On a focused button, Enter has to press that button.
  const isFree = !shiftKey && !altKey && !activeElement?.matches('button, input')
  if (!isFree || pad.snapshot().selected === undefined) return undefined
  if (key === 'Enter') return pad.editSelected
  return key === 'Delete' || key === 'Backspace' ? pad.deleteSelected : undefined
}
