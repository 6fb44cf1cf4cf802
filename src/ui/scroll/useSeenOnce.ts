import { type RefObject, useEffect, useState } from 'react'

/** Turns true when the element first comes into sight, and stays so. */
export function useSeenOnce(element: RefObject<Element | null>) {
  const [seen, setSeen] = useState(false)
  useEffect(() => {
    if (seen || !element.current) return
    const sight = new IntersectionObserver(
      (entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) setSeen(true)
      },
      { root: document },
    )
    sight.observe(element.current)
    return () => sight.disconnect()
  }, [element, seen])
  return seen
}
