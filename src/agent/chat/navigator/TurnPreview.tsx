/*
 * Shows the words of the turn under the finger, beside its tick, with a footer at the topmost tick
 * about loading earlier ones. It draws only from the drag's snapshot and the lists handed down,
 * and is empty while no tick is touched.
 */
import { useTr } from '#i18n/locale.ts'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './MessageNavigatorDock.module.css'
import type { RailDrag } from './RailDrag.ts'
import { type NavigatorTurn, turnLine } from './turns.ts'

interface Props {
  drag: RailDrag
  turns: readonly NavigatorTurn[]
  ticks: readonly number[]
}

/** What was said at the tick under the finger. */
export function TurnPreview({ drag, turns, ticks }: Props) {
  const tr = useTr()
  const { tick, edge, added } = useStore(drag)
  // Looked up by value, because `ticks` may leave turns out: the number shown is the turn's place
  // among all that are known, not among the ticks.
  const place = turns.findIndex(({ i }) => i === ticks[tick])
  if (tick < 0 || place < 0) return null
  const hasFooter = tick === 0 && (edge !== 'idle' || added > 0)
  // The box is placed by the middle of its tick: the first of 4 lies at 12.5%. The holding bar has
  // the count of turns as its key, so that it starts afresh when more have come in.
  return (
    <div
      role="status"
      className={styles.preview} // It stays clear of the header.
      style={{ top: `max(${hasFooter ? 32 : 12}px, ${((tick + 0.5) / ticks.length) * 100}%)` }}
    >
      <p className={styles.place}>
        {tr('我')} · {place + 1}/{turns.length}
        {added > 0 && <b>+{added}</b>}
      </p>
      <p className={styles.words}>{turnLine(turns[place]!, tr)}</p>
      {hasFooter && (
        <p className={styles.edge}>
          {edge === 'loading' && <Spinner size={12} />}
          {edge === 'loading'
            ? tr('正在加载更早对话…')
            : edge === 'done'
              ? tr('已到达最早一条对话')
              : tr('停住继续向上加载更早对话')}
          {edge === 'arming' && <i key={turns.length} className={styles.hold} />}
        </p>
      )}
    </div>
  )
}
