import { type RefObject, useContext, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { isComposingKey } from '../composingKey.ts'
import { isEditableElement } from '../editable.ts'
import { hasTouchKeyboard } from '../keyboard/touchKeyboard.ts'
import { PaneActiveContext } from './back.ts'
import { coverForReaders } from './coverForReaders.ts'
import { focusAgain, placeOf, rememberFocus } from './focusReturn.ts'
import { isDisplayed } from './isDisplayed.ts'
import { tabStops } from './tabStops.ts'

/** The open dialogs, the top one last. */
const open: HTMLElement[] = []

const isCovered = (element: Element | null) => Boolean(element?.closest('[aria-hidden="true"]'))

const dialogIn = (container: HTMLElement) =>
  container.querySelector<HTMLElement>('[role="dialog"]') ?? container

interface Options {
  /** Gets the focus first; else the dialog itself. */
  first?: RefObject<HTMLElement | null> | undefined
  /** It stands beside a column that can still be used. */
  leavesRoom: boolean
}

/**
 * Gives an open dialog the keyboard: the focus moves in, Tab stays inside, Escape closes, and afterwards the focus is
 * where it was. After a look at another room it is in the dialog again. Nothing beneath is read out.
 */
export function useModalFocus(
  dialog: RefObject<HTMLElement | null>,
  close: () => void,
  { first, leavesRoom }: Options,
) {
  const leave = useEffectEvent(close)
  useLayoutEffect(() => {
    const container = dialog.current
    if (!container) return
    let giveBack = rememberFocus(container)
    const initial = first?.current ?? dialogIn(container)
    initial.focus({ preventScroll: true })

    let place = placeOf(initial)
    const returnFromBeneath = () => {
      const { activeElement } = document
      if (!isCovered(activeElement) || container.contains(activeElement)) return
      if (isCovered(container) || !isDisplayed(container)) return
      giveBack = rememberFocus()
      focusAgain(place)
    }
    // A page that comes up beneath takes the focus. It has to wait for that until the dialog has closed.
    const moved = ({ relatedTarget, target }: FocusEvent) => {
      if (!(target instanceof HTMLElement)) return
      if (container.contains(target)) place = placeOf(target)
      else if (!leavesRoom) {
        // In a field that was left before, the keyboard would come up by itself.
        if (place.isField && !relatedTarget) place = placeOf(dialogIn(container))
        requestAnimationFrame(returnFromBeneath)
      }
    }

    const pressed = (event: KeyboardEvent) => {
      if (isComposingKey(event) || event.defaultPrevented) return
      if (event.key === 'Escape') {
        event.preventDefault()
        leave()
      }
      if (event.key === 'Tab') keepTabInside(event, container)
    }
    // The button that had the focus may be gone; then the page itself hears the keys.
    const pressedNowhere = (event: KeyboardEvent) => {
      if (event.target === document.body && open.findLast(isDisplayed) === container) pressed(event)
    }
    open.push(container)
    container.addEventListener('keydown', pressed)
    document.addEventListener('keydown', pressedNowhere)
    document.addEventListener('focusin', moved)
    return () => {
      open.splice(open.indexOf(container), 1)
      container.removeEventListener('keydown', pressed)
      document.removeEventListener('keydown', pressedNowhere)
      document.removeEventListener('focusin', moved)
      const inside = container.contains(document.activeElement) || document.activeElement === document.body
      if (inside) giveBack()
    }
  }, [])

  const isShown = useContext(PaneActiveContext)
  useLayoutEffect(
    () => (isShown && dialog.current ? coverForReaders(dialog.current) : undefined),
    [dialog, isShown],
  )
  const left = useRef<{ element: HTMLElement; focusVisible: boolean }>(undefined)
  useLayoutEffect(() => {
    const container = dialog.current
    if (!container || !isShown) return
    if (left.current && open.findLast(isDisplayed) === container) {
      dialogIn(container).focus({ preventScroll: true })
      const { element, focusVisible } = left.current
      element.focus({ preventScroll: true, focusVisible })
    }
    return () => {
      const { activeElement } = document
      // The keyboard of a phone would come up by itself.
      const isTyping = isEditableElement(activeElement) && hasTouchKeyboard()
      const isKept = container.contains(activeElement) && !isTyping
      const element = isKept ? (activeElement as HTMLElement) : dialogIn(container)
      left.current = { element, focusVisible: element.matches(':focus-visible') }
    }
  }, [isShown])
}

/** Lets Tab go on at the other end of a dialog instead of leaving it. */
export function keepTabInside(event: KeyboardEvent, container: HTMLElement) {
  const stops = tabStops(container)
  const at = stops.indexOf(document.activeElement as HTMLElement)
  const leaving = event.shiftKey ? at <= 0 : at === stops.length - 1
  if (!leaving) return
  event.preventDefault()
  stops.at(event.shiftKey ? -1 : 0)?.focus()
}
