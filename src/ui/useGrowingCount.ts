import { useEffect, useState } from 'react'

/**
 * How many rows of a long list are drawn: the first ones, and more as soon as the end of those comes near. Another list
 * begins anew. The answer's `end` is the ref of an empty element behind the last row.
 */
export function useGrowingCount(list: unknown, step = 30) {
  const [drawn, setDrawn] = useState({ list, count: step })
  if (drawn.list !== list) setDrawn({ list, count: step })
  const { count } = drawn
  const [end, setEnd] = useState<Element | null>(null)
  useEffect(() => {
    if (!end) return
    const sight = new IntersectionObserver(
      (entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting))
          setDrawn((before) => ({ ...before, count: before.count + step }))
      },
      { root: document, rootMargin: '100%' },
    )
    sight.observe(end)
    return () => sight.disconnect()
  }, [end, count, step])
  return { count, end: setEnd }
}
