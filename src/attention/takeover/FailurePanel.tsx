/*
 * Turns a failure into an alert: a translated title and advice looked up by its code, the raw
 * reason folded away, and the ways out that the caller passes as children.
 */
import type { ReactNode } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Folded } from '../answer/Folded.tsx'
import styles from './BrowserTakeoverCard.module.css'
import { browserTakeoverErrors, type TakeoverFailure, unknownFailure } from './takeoverFailure.ts'

interface Props {
  failure: TakeoverFailure
  /** For a code that isn't known. */
  fallback?: typeof unknownFailure
  /** What can be done. */
  children?: ReactNode
}

/** Why the browser can't be used just now. */
export function FailurePanel({ failure, fallback = unknownFailure, children }: Props) {
  const tr = useTr()
  const { code, message, reconnectHint } = failure
  // A code missing from the map takes the caller's fallback pair, so a new code from the computer
  // still gets a title and advice. The card passes a different pair for blocked input than for
  // failures.
  const [title, guidance] = browserTakeoverErrors.get(code) ?? fallback
  // The message may be empty, as for a computer that is away; the fold then has just the code.
  const said = tr(message)
  return (
    <div role="alert" className={styles.failure}>
      <p className={styles.failureTitle}>{tr(title)}</p>
      <p>{tr(guidance)}</p>
      <Folded label={tr('具体原因')}>
        {said && (
          <p>
            {reconnectHint
              ? fillPlaceholders(tr('{message}；请重新接管并查看结果。'), { message: said })
              : said}
          </p>
        )}
        <code>{code}</code>
      </Folded>
      {children && (
        <div ref={ignoreEarlyTaps} className={styles.ways}>
          {children}
        </div>
      )}
    </div>
  )
}
