/*
 * Turns a long touch on a sticker into a large picture that follows the finger. Pressing starts a
 * timer, the timer begins the peek, moves change the picture, and lifting or cancelling ends it.
 * The handlers, the timer and the touchmove listener share the press through a ref, while state
 * holds only what is drawn. The caller must spread the handlers and render `large`.
 */
import { type MouseEvent, type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { peekPlace, stickerPeekSize } from './peekPlace.ts'
import { StickerPicture } from './StickerCell.tsx'
import styles from './stickers.module.css'

const holdMs = 380
const slackPx = 10

interface StickerPeek {
  file: string
  x: number
  top: number
}

/** The sticker under a finger. */
function stickerAt(x: number, y: number): StickerPeek | undefined {
  const cell = document.elementFromPoint(x, y)?.closest<HTMLElement>('[data-file]')
  if (!cell?.dataset.file) return undefined
  const { left, top, width } = cell.getBoundingClientRect()
  return { file: cell.dataset.file, x: left + width / 2, top }
}

/** A long press shows a sticker in large, and those to which the finger goes on. Letting go sends nothing. */
export function useStickerPeek(scroller: RefObject<HTMLElement | null>) {
  const [peek, setPeek] = useState<StickerPeek>()
  const press = useRef<{ x: number; y: number; timer: number; isPeeking: boolean }>(undefined)
  const hasPeeked = useRef(false)

  const end = () => {
    clearTimeout(press.current?.timer)
    // Noted before the press is cleared, because the click comes after the finger is lifted and
    // must still be recognised as the end of a peek.
    hasPeeked.current = press.current?.isPeeking === true
    press.current = undefined
    setPeek(undefined)
  }
  useEffect(() => {
    const element = scroller.current
    const hold = (event: TouchEvent) => press.current?.isPeeking && event.preventDefault()
    // Not passive, for otherwise preventDefault would have no effect. Until the peek begins the
    // list scrolls as usual.
    element?.addEventListener('touchmove', hold, { passive: false })
    return () => {
      element?.removeEventListener('touchmove', hold)
      clearTimeout(press.current?.timer)
    }
  }, [scroller])

  const handlers = {
    onPointerDown({ clientX: x, clientY: y, pointerType }: PointerEvent) {
      // A peek may end without a click, and the mark must not swallow the next tap.
      hasPeeked.current = false
      if (pointerType === 'mouse' || !stickerAt(x, y)) return
      clearTimeout(press.current?.timer)
      const timer = window.setTimeout(() => {
        if (press.current) press.current.isPeeking = true
        // Looked up anew, as another sticker may lie under that point by now.
        setPeek(stickerAt(x, y))
      }, holdMs)
      press.current = { x, y, timer, isPeeking: false }
    },
    onPointerMove({ clientX, clientY }: PointerEvent) {
      const held = press.current
      if (!held) return
      if (!held.isPeeking) {
        // Moving further than the slack before the hold is over counts as scrolling: 6 and 8 px
        // make exactly 10 and still hold, 8 and 8 make about 11.3 and end the press.
        if (Math.hypot(clientX - held.x, clientY - held.y) > slackPx) end()
        return
      }
      const next = stickerAt(clientX, clientY)
      // Between stickers nothing is found, and the last picture stays.
      if (next && next.file !== peek?.file) setPeek(next)
    },
    onPointerUp: end,
    onPointerCancel: end,
    onClickCapture(event: MouseEvent) {
      if (!hasPeeked.current) return
      hasPeeked.current = false
      event.preventDefault()
      event.stopPropagation()
    },
    onContextMenu: (event: MouseEvent) => event.preventDefault(),
  }
  const large =
    peek &&
    createPortal(
      <div
        className={styles.peek}
        style={{ width: stickerPeekSize, height: stickerPeekSize, ...peekPlace(peek, window.innerWidth) }}
        aria-hidden="true"
      >
        <StickerPicture key={peek.file} file={peek.file} />
      </div>,
      document.body,
    )
  return { handlers, large }
}
