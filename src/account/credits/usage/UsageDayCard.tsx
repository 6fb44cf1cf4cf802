/*
 * Shows a day's date and amounts as a button that toggles the list of its models. The rows pass
 * through markMeteredService first, and the day itself serves as the totals against which
 * UsageModelRows works out what is left over.
 */
import { useState } from 'react'
import { markMeteredService, type UsageDay } from '#shared/models/usage.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { UsageAmounts } from './UsageAmounts.tsx'
import styles from './UsageDayCard.module.css'
import { UsageModelRows } from './UsageModelRows.tsx'
import type { UsageFormat } from './usageFormat.ts'

interface Props {
  record: UsageDay
  /** The day as it is written. */
  date: string
  /**
   * Only seeds the state on the first render; a later change has no effect until the card is
   * mounted anew, for instance under another key.
   */
  initiallyOpen: boolean
  format: UsageFormat
}

/** One day, which opens to show what its credits went to. */
export function UsageDayCard({ record, date, initiallyOpen, format }: Props) {
  const [isOpen, setIsOpen] = useState(initiallyOpen)
  return (
    <Card>
      <button
        type="button"
        className={styles.summary}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <span className={styles.date}>{date}</span>
        <UsageAmounts usage={record} format={format} />
        <Icon name={isOpen ? 'chevronUp' : 'chevronDown'} size={16} />
      </button>
      {isOpen && (
        <UsageModelRows rows={record.models.map(markMeteredService)} totals={record} format={format} />
      )}
    </Card>
  )
}
