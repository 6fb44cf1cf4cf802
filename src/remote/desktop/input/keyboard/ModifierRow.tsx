/*
 * Draws a row of toggle buttons for the modifier keys, with one more that locks them. The row
 * keeps no state of its own: a tap goes to the latch it was given, and what the latch then reports
 * through its subscription decides how the buttons look.
 */
import { useSyncExternalStore } from 'react'
import { useRemoteTr } from '../../../remoteTr.ts'
import { tapKey } from '../tapKey.ts'
import type { ModifierLatch } from './ModifierLatch.ts'
import styles from './SoftKeyboard.module.css'
import { modifierKeysFor } from './softKeys.ts'

interface Props {
  latch: ModifierLatch
  platform: string | undefined
  disabled: boolean
}

/** Keys that change what the next one does, and the one that keeps them down. */
export function ModifierRow({ latch, platform, disabled }: Props) {
  const tr = useRemoteTr()
  // Both functions are handed over without their object, so they have to work unbound. The
  // snapshot must stay the same object until something changes, or React would render without end.
  const { held, locked } = useSyncExternalStore(latch.subscribe, latch.snapshot)
  return (
    <div className={styles.row}>
      {modifierKeysFor(platform).map(({ code, label }) => {
        // A code that is missing from the map is a key that isn't held.
        const state = held.get(code)
        return (
          <button
            key={code}
            type="button"
            className={styles.key}
            aria-pressed={state !== undefined}
            data-modifier-state={state ?? 'off'}
            disabled={disabled}
            {...tapKey(() => latch.toggleModifier(code))}
          >
            {label}
            {state && <small>{state === 'once' ? tr('单次') : tr('持续')}</small>}
          </button>
        )
      })}
      <button
        type="button"
        className={styles.key}
        aria-label={tr('锁定组合键')}
        aria-pressed={locked}
        disabled={disabled}
        {...tapKey(() => latch.toggleLock())}
      >
        {locked ? tr('已锁定') : tr('锁定')}
      </button>
    </div>
  )
}
