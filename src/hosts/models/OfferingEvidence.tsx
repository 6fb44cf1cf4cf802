/*
 * Folds the measurements of an offering into a `details` element that the user can open. Speed and
 * quality are independent: either may be missing, and its paragraph is then left out.
 */
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import type { ModelOffering } from '#shared/models/offerings.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './OfferingEvidence.module.css'

/** How fast and how good a provider's model was when it was measured. */
export function OfferingEvidence({ offering: { speed, quality } }: { offering: ModelOffering }) {
  const tr = useTr()
  // Without this the fold would still offer its summary and open onto nothing. One of the two
  // measurements is enough to show it.
  if (!speed && !quality) return null
  return (
    <details className={styles.evidence}>
      <summary>
        {tr('查看实测依据')}
        <Icon name="chevronDown" size={14} />
      </summary>
      <div className={styles.measured}>
        {speed && (
          <p>
            {fillPlaceholders(tr('首个 token {ms} ms · {tps} token/s'), {
              ms: speed.firstTokenMs,
              tps: speed.tokensPerSecond,
            })}
            <br />
            {speed.cohort} · {speed.date} · {fillPlaceholders(tr('{n} 个样本'), { n: speed.samples })}
          </p>
        )}
        {quality && (
          <p>
            {fillPlaceholders(tr('评测通过 {passed}/{n}'), { passed: quality.passed, n: quality.samples })}
            <br />
            {quality.cohort} · {quality.date}
          </p>
        )}
      </div>
    </details>
  )
}
