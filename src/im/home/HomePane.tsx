/*
 * Wraps the content of one view in its own scroller and passes the scroll position on to the
 * shared home element around it, whose header follows.
 */
import { type ReactNode, type RefObject, useContext, useLayoutEffect } from 'react'
import { toggleCompactHeader } from '#ui/kit/toggleCompactHeader.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import styles from './ImHome.module.css'

interface Props {
  scroller: RefObject<HTMLDivElement | null>
  onScroll: () => void
  children: ReactNode
}

/** The scrolled part of a view. It passes beneath the header that all views share. */
export function HomePane({ scroller, onScroll, children }: Props) {
  const isInSight = useContext(PaneActiveContext)
  const followHeader = () => {
    const home = scroller.current?.closest<HTMLElement>(`.${styles.home}`)
    if (!home) return
    home.toggleAttribute('data-scrolled', scroller.current!.scrollTop > 0)
    if (!home.dataset.wide) toggleCompactHeader(scroller.current!, home)
  }
  // Each pane keeps its own scroll position, so the header must be matched to it before the pane
  // is painted in sight.
  useLayoutEffect(() => {
    if (isInSight) followHeader()
  }, [isInSight])
  return (
    <div
      ref={scroller}
      className={styles.pane}
      onScroll={() => {
        onScroll()
        // A pane out of sight must not move the header that now belongs to another.
        if (isInSight) followHeader()
      }}
    >
      {children}
    </div>
  )
}
