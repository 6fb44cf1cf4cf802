import { type MouseEvent, type PointerEvent, useEffect, useState } from 'react'
import { LongPress, longPressMs } from './LongPress.ts'

const isOnInnerButton = ({ currentTarget, target }: PointerEvent) => {
  const button = target instanceof Element && target.closest('button')
  return button && button !== currentTarget && currentTarget.contains(button)
}

/** Whether the menu key asks, for which browsers make up a place on the page. A finger that stays asks by itself. */
export function isMenuKey({ button, clientX, clientY, detail, nativeEvent }: MouseEvent) {
  if (detail !== 0 || button === 2) return false
  const isMouse = 'pointerType' in nativeEvent && !['touch', 'pen'].includes(String(nativeEvent.pointerType))
  return isMouse || (clientX === 0 && clientY === 0)
}

/**
 * For a row with a menu: a long press opens it, the right mouse button and the menu key too. The mouse hands over where
 * it was, so that the menu can open there.
 */
export function useLongPress(onLongPress: (at?: { x: number; y: number }) => void, ms = longPressMs) {
  const [press] = useState(() => new LongPress(ms))
  useEffect(() => press.cancel, [press])
  return {
    onPointerDown(event: PointerEvent) {
      const row = event.currentTarget
      press.cancel()
      if (!event.isPrimary || event.button !== 0 || isOnInnerButton(event)) return
      press.begin(event, () => void (row.isConnected && onLongPress()))
    },
    onPointerMove: press.move,
    onPointerUp: press.end,
    onPointerCancel: press.cancel,
    onPointerLeave: press.cancel,
    onContextMenu(event: MouseEvent) {
      event.preventDefault()
      const isByKey = isMenuKey(event)
      if (event.button !== 2 && !isByKey) return
      press.cancel()
      onLongPress(isByKey ? undefined : { x: event.clientX, y: event.clientY })
    },
  }
}

const faceMs = 450
const faceSlop = 14

interface FacePress {
  tap: () => void
  long?: () => void
  /** After the finger was lifted from a long press: now a field may take the focus. */
  afterLong?: () => void
}

/** For a small target such as a face in a chat, on which a tap and a long press do different things. */
export function useTapLongPress({ afterLong, long, tap }: FacePress) {
  const [press] = useState(() => new LongPress(faceMs, faceSlop))
  useEffect(() => press.cancel, [press])
  return {
    onContextMenu: (event: MouseEvent) => event.preventDefault(),
    onPointerDown(event: PointerEvent) {
      // The field that is written in keeps the focus.
      event.preventDefault()
      if (long) press.begin(event, long)
    },
    onPointerMove: press.move,
    onPointerUp(event: PointerEvent) {
      press.end(event)
      if (press.hasFired && afterLong) requestAnimationFrame(afterLong)
    },
    onPointerCancel: press.cancel,
    onClick: tap,
  }
}
