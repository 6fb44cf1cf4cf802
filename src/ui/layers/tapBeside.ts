import { type MouseEvent, type PointerEvent, useRef } from 'react'

/** Props of a backdrop: a tap on it closes, one that began or ended on what it holds doesn't. */
export function useTapBeside(close: () => void) {
  const began = useRef(false)
  return {
    onPointerDown: (event: PointerEvent) => {
      began.current = event.target === event.currentTarget
    },
    onClick: (event: MouseEvent) => {
      event.stopPropagation()
      if (event.target !== event.currentTarget || !began.current) return
      event.preventDefault()
      close()
    },
  }
}
