import { type RefObject, useContext, useEffect, useSyncExternalStore } from 'react'
import type { OutboundDial } from '#shared/calls/dial.ts'
import type { FollowedRecord } from '#shared/sync/FollowedRecords.ts'
import { DialClientContext, hasRetryAhead } from './DialClient.ts'

/** A call as far as this screen knows it. */
interface DialSnapshot extends Omit<FollowedRecord<OutboundDial>, 'value'> {
  dial?: OutboundDial
}

/**
 * The call with this id. As long as `wanted` it is read again and again while its card is in sight, until nothing
 * about it can change but whether a further try follows. On a screen that can't ask for it the issue is "unavailable".
 */
export function useDialSnapshot(
  dialId: string | undefined,
  wanted: boolean,
  card: RefObject<Element | null>,
): DialSnapshot {
  const dials = useContext(DialClientContext)?.dials
  const record = useSyncExternalStore(
    (listener) => (dialId && dials ? dials.subscribe(dialId, listener) : () => {}),
    () => (dialId ? dials?.snapshot(dialId) : undefined),
  )
  const isFollowed = wanted && (record?.final === false || (record?.value && hasRetryAhead(record.value)))
  useEffect(() => {
    if (!dials || !dialId || !isFollowed) return
    const holder = dials.hold(dialId)
    const unfollow = followSight(card.current, holder.setVisible)
    return () => {
      unfollow()
      holder.release()
    }
  }, [dials, dialId, isFollowed, card])
  if (!record) return { final: false, ...(dialId && { issue: 'unavailable' }) }
  const { value: dial, ...state } = record
  return { ...state, ...(dial && { dial }) }
}

/** Tells whether an element is on the screen and the page in sight: now, and after each change. */
function followSight(element: Element | null, tell: (isInSight: boolean) => void) {
  let isOnScreen = true
  const look = () => tell(isOnScreen && document.visibilityState === 'visible')
  look()
  document.addEventListener('visibilitychange', look)
  const sight = new IntersectionObserver((entries) => {
    isOnScreen = entries.at(-1)!.isIntersecting
    look()
  })
  if (element) sight.observe(element)
  return () => {
    document.removeEventListener('visibilitychange', look)
    sight.disconnect()
  }
}
