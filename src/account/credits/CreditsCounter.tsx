/*
 * Shows a balance and, when a grant for its scope arrives, lays a moving figure over it and
 * announces the amount. `CreditsCount` holds the timing and decides the figure; the component
 * feeds it the current balance and redraws on its changes. The moving figure is hidden from
 * assistive technology, which reads the real balance and the status.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { useLocale } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { prefersReducedMotion, watchReducedMotion } from '#ui/motion.ts'
import { type CountingMotion, CreditsCount } from './CreditsCount.ts'
import styles from './CreditsCounter.module.css'

interface Props {
  /** Nothing while nobody knows it. */
  balance: number | undefined
  /** Whose balance it is, see `creditScopeKey`. */
  scope: string
  unit: string
}

const motion: CountingMotion = {
  ...systemClock,
  // Must follow the spread to override the clock's `now`; `performance.now` doesn't jump when the
  // system time is changed.
  now: () => performance.now(),
  frame(action) {
    const id = requestAnimationFrame(action)
    return () => cancelAnimationFrame(id)
  },
  isReduced: prefersReducedMotion,
}

/**
 * A different scope remounts the counter, so it never counts from one account's balance to
 * another's.
 */
export const CreditsCounter = (props: Props) => <Counter key={props.scope} {...props} />

/** A balance that counts up when credits arrive. */
function Counter({ balance, scope, unit }: Props) {
  const locale = useLocale()
  const [count] = useState(() => new CreditsCount(scope, motion))
  const { figure, grant } = useSyncExternalStore(count.subscribe, count.snapshot)
  // Counting moves only once the balance followed here equals the refreshed one.
  useEffect(() => count.follow(balance), [count, balance])
  useEffect(() => watchReducedMotion(() => prefersReducedMotion() && count.finish()), [count])

  // Nothing is announced for zero, negative or fractional credits.
  const granted = Number.isSafeInteger(grant?.credits) && Number(grant?.credits) > 0 && grant
  return (
    <span className={styles.counter}>
      <span className={styles.figures}>
        <span className={figure === undefined ? undefined : styles.covered}>
          {balance?.toLocaleString(locale) ?? '–'}
        </span>
        {figure !== undefined && (
          <span className={styles.moving} aria-hidden>
            {figure.toLocaleString(locale)}
          </span>
        )}
      </span>
      <span>{unit}</span>
      <span role="status">
        {granted && (
          <span key={granted.id} className={styles.grant}>
            +{Number(granted.credits).toLocaleString(locale)}
          </span>
        )}
      </span>
    </span>
  )
}
