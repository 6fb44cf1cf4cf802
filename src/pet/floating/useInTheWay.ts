import { useEffect, useState } from 'react'
import { keptFree } from '#ui/keptFree.ts'
import { useStore } from '#ui/useStore.ts'

interface Box {
  x: number
  y: number
  width: number
  height: number
}

/** Whether a box on the screen covers one of the buttons that must be kept free. */
export function useInTheWay({ x, y, width, height }: Box) {
  const { elements } = useStore(keptFree)
  const [isInTheWay, setIsInTheWay] = useState(false)
  useEffect(() => {
    if (elements.length === 0) return
    const covered = new Set<Element>()
    // The browser tells when one comes to lie within the box, whatever has moved it.
    const [right, bottom] = [window.innerWidth - x - width, window.innerHeight - y - height]
    const observer = new IntersectionObserver(
      (entries) => {
        for (const { isIntersecting, target } of entries) {
          if (isIntersecting) covered.add(target)
          else covered.delete(target)
        }
        setIsInTheWay(covered.size > 0)
      },
      { root: document, rootMargin: [y, right, bottom, x].map((side) => `${Math.round(-side)}px`).join(' ') },
    )
    for (const element of elements) observer.observe(element)
    return () => {
      observer.disconnect()
      setIsInTheWay(false)
    }
  }, [elements, x, y, width, height])
  return isInTheWay
}
