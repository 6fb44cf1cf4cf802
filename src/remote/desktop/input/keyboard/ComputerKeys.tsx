/*
 * Draws the keys as buttons and passes their taps to one ModifierLatch, which sends the key events
 * and remembers the held modifiers. Which rows show depends on two pieces of local state, the page
 * and the symbols switch. Effects release the latch whenever a modifier could otherwise stay
 * pressed on the computer unnoticed.
 */
import { type CSSProperties, useEffect, useState, useSyncExternalStore } from 'react'
import { useRemoteTr } from '../../../remoteTr.ts'
import type { RemoteInput } from '../../protocol/remoteInput.ts'
import { tapKey } from '../tapKey.ts'
import { ModifierLatch } from './ModifierLatch.ts'
import { ModifierRow } from './ModifierRow.tsx'
import styles from './SoftKeyboard.module.css'
import {
  escapeKey,
  type SoftKey,
  softKeyboardArrows,
  softKeyboardFunctions,
  softKeyboardLetters,
  softKeyboardSymbols,
  spaceKey,
} from './softKeys.ts'

interface Props {
  platform: string | undefined
  send: (input: RemoteInput) => void
  connected: boolean
  /**
   * Its value is never read; a change alone makes the held modifiers go up.
   */
  releaseVersion: number
}

/** The keys of a computer's keyboard, on two pages. */
export function ComputerKeys({ platform, send, connected, releaseVersion }: Props) {
  const tr = useRemoteTr()
  // Made once, so held modifiers survive a render. The latch keeps the first `send` it was given,
  // which therefore has to stay usable as long as the component is mounted.
  const [latch] = useState(() => new ModifierLatch(send))
  const { locked } = useSyncExternalStore(latch.subscribe, latch.snapshot)
  const [page, setPage] = useState<'letters' | 'functions'>('letters')
  const [symbols, setSymbols] = useState(false)

  // A change of any of them lets go of what is held, as leaving does.
  useEffect(() => () => latch.release(), [latch, platform, connected, releaseVersion])

  // A held modifier goes up only through another tap or a release, so losing the focus has to
  // release it.
  useEffect(() => {
    const ended = new AbortController()
    const { signal } = ended
    window.addEventListener('blur', () => latch.release(), { signal })
    // The event also comes when the page is shown again, hence the look at `hidden`.
    document.addEventListener('visibilitychange', () => document.hidden && latch.release(), { signal })
    return () => ended.abort()
  }, [latch])

  // The `data-` marks end in `undefined` rather than false, because React would write false out as
  // an attribute and a selector for its presence would match.
  const drawn = (key: SoftKey, index: number) => (
    <button
      // Some keys stand twice in a row, with and without Shift.
      key={`${key.code} ${index}`}
      type="button"
      className={styles.key}
      data-writes={(key.label.length === 1 && !key.name) || key === spaceKey || undefined}
      data-sign={key.label.length === 1 || key === spaceKey || undefined}
      aria-label={tr(key.name ?? key.label)}
      disabled={!connected}
      style={{ '--wide': key.wide } as CSSProperties}
      {...tapKey(() => latch.tap(key))}
    >
      {tr(key.label)}
    </button>
  )
  const pageButton = (value: typeof page, label: string) => (
    <button type="button" aria-pressed={page === value} {...tapKey(() => setPage(value))}>
      {label}
    </button>
  )
  // The symbols switch is kept apart from the page, so a visit to the functions page comes back to
  // the same rows.
  const letters = symbols ? softKeyboardSymbols : softKeyboardLetters
  const rows = page === 'functions' ? softKeyboardFunctions : letters
  return (
    <div className={styles.keys}>
      {/* biome-ignore lint/a11y/useSemanticElements: no form field stands in it */}
      <div role="group" aria-label={tr('电脑按键分区')} className={styles.pages}>
        {pageButton('letters', tr('字母数字'))}
        {pageButton('functions', tr('功能导航'))}
        <span>{locked ? tr('组合键保持按下，再点一次松开') : tr('组合键仅用于下一次按键')}</span>
      </div>
      <ModifierRow latch={latch} platform={platform} disabled={!connected} />
      {rows.map((row) => (
        <div key={row[0]!.label} className={styles.row}>
          {row.map(drawn)}
        </div>
      ))}
      <div className={styles.row}>
        {page === 'letters' && (
          <button
            type="button"
            className={styles.key}
            aria-pressed={symbols}
            style={{ '--wide': 1.5 } as CSSProperties}
            {...tapKey(() => setSymbols(!symbols))}
          >
            {symbols ? tr('字母') : tr('符号')}
          </button>
        )}
        {[escapeKey, spaceKey, ...softKeyboardArrows].map(drawn)}
      </div>
    </div>
  )
}
