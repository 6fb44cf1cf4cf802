import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { prefersReducedMotion } from '#ui/motion.ts'
import { useStore } from '#ui/useStore.ts'
import { keepInSight } from './keepInSight.ts'

/** An entry of a discussion that somebody is led to. */
export interface DiscussionMark {
  id: string
  /** Their own, a moment ago, or one that they looked for. */
  kind: 'fresh' | 'hit'
  /** Not where it stands at the top anyway. */
  scrolls: boolean
}

interface Anchor {
  row: Element
  top: number
  scrollTop: number
}

/** The comment in the middle of what somebody sees who has scrolled there. */
function anchorIn(area: HTMLElement): Anchor | undefined {
  const { height, top } = area.getBoundingClientRect()
  const middle = top + height / 2
  const row = [...area.querySelectorAll('[data-comment-id]')].find((candidate) => {
    const box = candidate.getBoundingClientRect()
    return box.top <= middle && box.bottom >= middle
  })
  const { scrollTop } = area
  return row && scrollTop > 0 ? { row, top: row.getBoundingClientRect().top, scrollTop } : undefined
}

function bringIntoSight(row: Element, { kind }: DiscussionMark) {
  const behavior = prefersReducedMotion() ? 'instant' : 'smooth'
  row.scrollIntoView({ block: kind === 'hit' ? 'center' : 'nearest', behavior })
}

/** What comes into a discussion doesn't move what is being read, and an entry that somebody is led to comes into sight. */
export function useReadingPlace(
  area: RefObject<HTMLElement | null>,
  discussion: { subscribe: (listener: () => void) => () => void; snapshot: () => object },
  mark: DiscussionMark | undefined,
) {
  const shown = useStore(discussion)
  const anchor = useRef<Anchor>(undefined)
  const reached = useRef(mark)
  useEffect(
    () =>
      discussion.subscribe(() => {
        if (area.current) anchor.current ??= anchorIn(area.current)
      }),
    [area, discussion],
  )

  useLayoutEffect(() => {
    const element = area.current
    const held = anchor.current
    anchor.current = undefined
    if (!element) return
    const row = mark && element.querySelector(`[data-comment-id="${CSS.escape(mark.id)}"]`)
    if (row && mark.scrolls && reached.current !== mark) {
      reached.current = mark
      bringIntoSight(row, mark)
    } else if (held?.row.isConnected && element.scrollTop === held.scrollTop) {
      element.scrollTop += held.row.getBoundingClientRect().top - held.top
    }
  }, [area, shown, mark])

  // Pictures above that entry may still come, until somebody scrolls on.
  useEffect(() => {
    const element = area.current
    const row = mark?.scrolls && element?.querySelector(`[data-comment-id="${CSS.escape(mark.id)}"]`)
    if (element && row) return keepInSight(element, () => bringIntoSight(row, mark))
  }, [area, mark])
}
