import type { RefObject } from 'react'
import { useBackHandlerBelowPages, useOverlayOpen } from './back.ts'
import { useModalFocus } from './modalFocus.ts'
import { type LayerKind, useOpenLayer } from './openLayers.ts'

interface Options {
  kind?: LayerKind
  /** Gets the focus first; else the dialog itself. */
  first?: RefObject<HTMLElement | null>
  /** What Escape does, when that isn't what Back does. */
  onEscape?: () => void
  /** Back goes to the screen that opened it. */
  leavesBack?: boolean
}

/**
 * All that makes an element over the page a dialog: the keyboard is in it, Back and Escape are answered, and the app's
 * bars, haptics and pet know of it. What is a dialog uses this and nothing else.
 */
export function useDialog(
  dialog: RefObject<HTMLElement | null>,
  back: () => void,
  { kind = 'page', first, onEscape = back, leavesBack = false }: Options = {},
) {
  useBackHandlerBelowPages(!leavesBack, () => {
    back()
    return true
  })
  useOverlayOpen(kind !== 'menu' && kind !== 'floor')
  useOpenLayer(kind)
  useModalFocus(dialog, onEscape, { first, leavesRoom: kind === 'column' })
}
