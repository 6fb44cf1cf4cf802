/*
 * Shows the feed of all posts as a pane of the home. One scroll handler serves two listeners: the
 * memory that keeps the position, and the feed, which is told about the scrolling element. Whether
 * the pane is in sight comes from PaneActiveContext and steers both the memory and the attention
 * to news.
 */
import { useContext, useEffect, useRef } from 'react'
import { MomentsFeed } from '#moments/feed/MomentsFeed.tsx'
import { MomentsScreen } from '#moments/MomentsScreen.tsx'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { useScrollMemory } from '#ui/scroll/useScrollMemory.ts'
import { HomePane } from '../home/HomePane.tsx'
import { useHostOfMoments } from './useHostOfMoments.ts'

/** Everybody's posts, in the home. */
export function MomentsPane() {
  const host = useHostOfMoments()
  const { me, moments } = host
  const scroller = useRef<HTMLDivElement>(null)
  const isInSight = useContext(PaneActiveContext)
  // The key holds the account, so that two accounts on one device don't share a scroll position.
  const memory = useScrollMemory(scroller, isInSight, `tovra.im.momentsScroll.${me}`)
  // The arrow passes on what attend returns; React runs a returned function as cleanup before the
  // next call and on unmounting.
  useEffect(() => moments.news.attend(isInSight), [isInSight, moments])
  const scrolled = () => {
    memory.onScroll()
    // feedOf without an author has to match the MomentsFeed below, which has none either.
    if (scroller.current) moments.feedOf().scrolled(scroller.current)
  }
  return (
    <HomePane scroller={scroller} onScroll={scrolled}>
      <MomentsScreen host={host}>
        <MomentsFeed onOpenUser={host.openMoments} />
      </MomentsScreen>
    </HomePane>
  )
}
