import { useLayoutEffect } from 'react'
import { isEditableElement } from '#ui/editable.ts'
import { useAnyOverlayOpen } from '#ui/layers/back.ts'
import { useOver } from '#ui/layers/Over.tsx'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'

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

/**
 * The sheet of a request that opens by itself. Whoever is busy with something else finds it in the dock afterwards, and
 * sees it before their message leaves, for that would refuse it.
 */
export function useUnaskedSheet(chat: ConversationCoordinator) {
  const isElsewhere = useAnyOverlayOpen()
  const sheet = useOver(isElsewhere || isWriting() ? undefined : true)
  useLayoutEffect(() => {
    if (sheet.snapshot().now) return
    const seen = chat.whileUnseen(() => sheet.open(true))
    // Its first change is that it opens, whoever has opened it.
    const unfollow = sheet.subscribe(seen)
    return () => {
      seen()
      unfollow()
    }
  }, [chat, sheet])
  return sheet
}
