/*
 * Lists spending by model or service, the most expensive first, followed by a row for whatever the
 * rows don't explain of the totals. A stacked bar above the list shows the shares once at least
 * two parts cost credits. Bar and rows take their colours from the same positions, so both have to
 * follow the one sorted order. Each ModelRow keeps its own open state and unfolds a split of its
 * tokens if one is known.
 */
import { type CSSProperties, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { UsageRow, UsageTotals } from '#shared/models/usage.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { InPlace } from '../PageWords.tsx'
import { UsageAmounts } from './UsageAmounts.tsx'
import styles from './UsageModelRows.module.css'
import type { UsageFormat } from './usageFormat.ts'
import { unclassified } from './usageView.ts'

/** The last colour is for everything that comes after the first five. */
const colours = 6
/**
 * Positions 0 to 4 get --part-1 to --part-5, and from position 5 on they share --part-6. The cast
 * is there because CSSProperties doesn't know custom properties.
 */
const colourOf = (at: number) => ({ '--part': `var(--part-${Math.min(at + 1, colours)})` }) as CSSProperties

interface Props {
  rows: readonly UsageRow[]
  totals: UsageTotals
  format: UsageFormat
}

/** What was spent on which model or service, and what is left over of the totals. */
export function UsageModelRows({ rows, totals, format }: Props) {
  const tr = useTr()
  const rest = unclassified(totals, rows)
  if (rows.length === 0 && !rest) return <InPlace>{tr('这段时间没有消耗记录')}</InPlace>
  // Sorts a copy, since sort works in place and the rows belong to the caller.
  const sorted = [...rows].sort((a, b) => b.credits - a.credits)
  // The remainder goes last whatever its size, so its position is sorted.length, which its row
  // below uses for the colour.
  const parts = [...sorted, ...(rest ? [rest] : [])]
  return (
    <div className={styles.rows}>
      {parts.filter(({ credits }) => credits > 0).length > 1 && (
        <div className={styles.parts} aria-hidden="true">
          {parts.map(({ credits }, at) =>
            // biome-ignore lint/suspicious/noArrayIndexKey: a part is its place
            credits > 0 ? <i key={at} style={{ ...colourOf(at), flexGrow: credits }} /> : null,
          )}
        </div>
      )}
      {sorted.map((row, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two rows may be alike in everything
        <ModelRow key={at} row={row} format={format} colour={colourOf(at)} />
      ))}
      {rest && (
        <div className={styles.row} style={colourOf(sorted.length)}>
          <span className={styles.name}>{tr('未归类用量')}</span>
          <UsageAmounts usage={rest} format={format} />
          <span className={styles.plain} />
        </div>
      )}
    </div>
  )
}

function ModelRow({ row, format, colour }: { row: UsageRow; format: UsageFormat; colour: CSSProperties }) {
  const tr = useTr()
  const [isOpen, setIsOpen] = useState(false)
  const { model, provider, service, tokens, inputTokens = 0, outputTokens = 0, cacheReadTokens = 0 } = row
  const known = inputTokens + outputTokens + cacheReadTokens
  // A service doesn't open even if it has token counts, nor does a model whose three counts are
  // missing or 0, as there would be nothing to split.
  const canOpen = !service && known > 0
  const content = (
    <>
      <span className={styles.name}>
        {service ? tr(model) : model}
        {provider && <small>{provider}</small>}
      </span>
      <UsageAmounts usage={row} format={format} service={service} />
      {canOpen ? (
        <Icon name={isOpen ? 'chevronUp' : 'chevronDown'} size={16} />
      ) : (
        <span className={styles.plain} />
      )}
    </>
  )
  if (!canOpen) {
    return (
      <div className={styles.row} style={colour}>
        {content}
      </div>
    )
  }
  // With 900 tokens, 300 of them input and 500 output, known is 800 and a fourth line accounts for
  // the other 100. If the parts reach or exceed the total, that line is left out.
  const split = [
    ['未命中缓存的输入', inputTokens],
    ['输出 tokens', outputTokens],
    ['缓存命中 tokens', cacheReadTokens],
    ...(tokens > known ? [['未分项 tokens', tokens - known] as const] : []),
  ] as const
  return (
    <>
      <button
        type="button"
        className={styles.row}
        style={colour}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        {content}
      </button>
      {isOpen && (
        <dl className={styles.split}>
          {split.map(([label, count]) => (
            <div key={label}>
              <dt>{tr(label)}</dt>
              <dd>{format.number(count)}</dd>
            </div>
          ))}
        </dl>
      )}
    </>
  )
}
