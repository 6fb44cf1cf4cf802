/*
 * Draws the used share as an arc around a small circle and, when tapped, opens a sheet with the
 * exact token counts. Both read the same usage object, so the percentage on the button and in the
 * sheet's title agree.
 */
import { useTr } from '#i18n/locale.ts'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './ContextUsageRing.module.css'
import type { ContextUsage } from './contextUsage.ts'

/**
 * In percent, and inclusive: 80 already marks the ring as full, 79 doesn't.
 */
const almostFull = 80
/**
 * The circumference of a circle of radius 7, about 43.98, and so tied to r="7" below. A share of
 * 25 draws a dash of about 11; the gap is a whole round, so no second dash appears.
 */
const round = 2 * Math.PI * 7

interface Props {
  usage: ContextUsage
  /** Only the messages on this phone were counted, and there are more. */
  isPartial: boolean
}

/** How full the assistant's memory of the conversation is; a tap tells more. */
export function ContextUsageRing({ usage, isPartial }: Props) {
  const tr = useTr()
  const reading = useOver()
  const { share } = usage
  return (
    <>
      <button
        type="button"
        className={styles.button}
        aria-label={`${tr('上下文占用')} ${share}%`}
        aria-haspopup="dialog"
        title={tr('查看上下文占用')}
        onClick={() => reading.open(true)}
      >
        <svg width="18" height="18" viewBox="0 0 18 18" aria-hidden="true">
          <circle className={styles.ring} cx="9" cy="9" r="7" />
          <circle
            className={styles.share}
            data-full={share >= almostFull || undefined}
            cx="9"
            cy="9"
            r="7"
            strokeDasharray={`${(share / 100) * round} ${round}`}
          />
        </svg>
        {share}%
      </button>
      <Opened over={reading}>
        {(_, close) => <Details usage={usage} isPartial={isPartial} close={close} />}
      </Opened>
    </>
  )
}

function Details({ usage, isPartial, close }: Props & { close: Close }) {
  const tr = useTr()
  // The constant assertion keeps each row a pair of label and number. Used isn't capped, unlike
  // the rest: 250,000 of 200,000 shows 250,000 used, 0 left and 100%.
  const rows = [
    [tr('已用'), usage.used],
    [tr('上限'), usage.limit],
    [tr('剩余'), usage.left],
  ] as const
  return (
    <Sheet title={`${tr('上下文占用')} · ${usage.share}%`} close={close}>
      <dl className={styles.rows}>
        {rows.map(([label, tokens]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{tokens.toLocaleString()} tokens</dd>
          </div>
        ))}
      </dl>
      <p className={styles.note}>
        {isPartial && tr('仅统计已加载的最近消息，实际更多。')}
        {tr('系统会为指令、工具和回复预留空间，必要时提前压缩历史。剩余容量不等于本次可输入的长度。')}
      </p>
    </Sheet>
  )
}
