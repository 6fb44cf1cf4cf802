/*
 * Turns a downward pull at the top of a thread into a call of `onSwitch` when the finger lifts.
 * Touch listeners on the scroller measure the pull, and `isPulled` shows the hint meanwhile.
 */
import { type RefObject, useEffect, useEffectEvent, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import styles from './ChatThread.module.css'

const threshold = 70

interface Props {
  scroller: RefObject<HTMLElement | null>
  onSwitch: () => void
}

/** Pulled down beyond its first message, a thread leads to another assistant. */
export function PullToSwitch({ scroller, onSwitch }: Props) {
  const tr = useTr()
  const [isPulled, setIsPulled] = useState(false)
  // The listeners are attached once per scroller; the effect event lets them read the current
  // `isPulled` and `onSwitch`.
  const release = useEffectEvent(() => {
    setIsPulled(false)
    if (isPulled) onSwitch()
  })

  useEffect(() => {
    const element = scroller.current!
    const ended = new AbortController()
    const quiet = { passive: true, signal: ended.signal }
    let start: number | undefined
    element.addEventListener(
      'touchstart',
      ({ touches }) => {
        start = element.scrollTop <= 0 ? touches[0]?.clientY : undefined
      },
      quiet,
    )
    element.addEventListener(
      'touchmove',
      ({ touches }) => {
        // Leaving the top ends the pull for the rest of this touch. From a start at 100, a finger
        // at 170 isn't enough, one at 171 is.
        if (element.scrollTop > 0) start = undefined
        setIsPulled(start !== undefined && touches[0]!.clientY - start > threshold)
      },
      quiet,
    )
    element.addEventListener('touchend', () => release(), quiet)
    element.addEventListener('touchcancel', () => setIsPulled(false), quiet)
    return () => ended.abort()
  }, [scroller])

  return isPulled && <div className={styles.pull}>{tr('松开切换助理')}</div>
}
