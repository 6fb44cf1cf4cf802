import { isEditableElement } from '#ui/editable.ts'
import { useAnyOverlayOpen } from '#ui/layers/back.ts'
import { useOver } from '#ui/layers/Over.tsx'

/** The field that was typed in last. */
let typedIn: WeakRef<EventTarget> | undefined
globalThis.document?.addEventListener(
  'input',
  ({ target }) => {
    typedIn = target ? new WeakRef(target) : undefined
  },
  { capture: true, passive: true },
)

/**
 * Somebody is in the middle of a message, or of whatever else they write. A message that got the focus back when a line
 * broke, and took the sheet away, isn't being written.
 */
function isWriting() {
  const { activeElement: field } = document
  const hasWords = isEditableElement(field) && Boolean('value' in field ? field.value : field.textContent)
  return hasWords && typedIn?.deref() === field
}

/** The sheet of a request that opens by itself. Whoever is busy with something else finds it in the dock afterwards. */
export function useUnaskedSheet() {
  const isElsewhere = useAnyOverlayOpen()
  return useOver(isElsewhere || isWriting() ? undefined : true)
}
