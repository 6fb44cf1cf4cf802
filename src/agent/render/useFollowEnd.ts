import { type RefObject, useLayoutEffect, useRef } from 'react'

/** Keeps the end of a growing text in sight, inside the box that the answer is put on. */
export function useFollowEnd<Box extends HTMLElement>(growing: boolean, text: string): RefObject<Box | null> {
  const box = useRef<Box>(null)
  useLayoutEffect(() => {
    if (growing && box.current) box.current.scrollTop = box.current.scrollHeight
  }, [growing, text])
  return box
}
