/*
 * Turns the height of a pointer on a column of letters into jumps through a list. Pressing, moving
 * and releasing share `reached`, which holds whether a finger is down and which letter it came to
 * last, while `active` drives what is drawn: the bubble and each letter's distance from it. Clicks
 * from a keyboard or screen reader bypass all that and jump from the button itself.
 */
import { type PointerEvent, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { selectionHaptic } from '#platform/plugins/haptics.ts'
import { otherIndexKey } from '#shared/names/alphabetIndex.ts'
import { capturePointer } from '../gestures/capturePointer.ts'
import styles from './AlphabetIndexBar.module.css'
import { indexKeyAtFraction } from './indexKeyAtFraction.ts'

/**
 * Distances are capped here. With C active, A gets 2 and anything three or more letters away gets
 * 3, as does every letter while none is active.
 */
const reach = 3

interface Props {
  /**
   * From top to bottom, without duplicates: they serve as React keys, and indexOf finds the first
   * match.
   */
  keys: readonly string[]
  /** The letters under which the list has somebody. */
  present: ReadonlySet<string>
  /**
   * Called with letters from `present` alone, by finger or by button.
   */
  onJump: (key: string) => void
}

/** The letters at the edge of a long list of names; a finger that slides along them leads through it. */
export function AlphabetIndexBar({ keys, present, onJump }: Props) {
  const tr = useTr()
  /** Null while a finger is down and has reached no letter yet. */
  const reached = useRef<string | null>(undefined)
  // State, since the bar has to be redrawn. The ref beside it changes at once, so a move that
  // comes before the next drawing already compares with the right letter.
  const [active, setActive] = useState<string>()
  // Stands after the hooks, whose number must be the same in each drawing.
  if (keys.length === 0) return null
  const activeAt = active === undefined ? -1 : keys.indexOf(active)

  // Measured against the whole bar and not the letter under the finger. In a bar 400 high with
  // four letters, 150 from the top is 0.375, which gives the second.
  const evaluate = ({ clientY, currentTarget }: PointerEvent) => {
    const { height, top } = currentTarget.getBoundingClientRect()
    const found = height > 0 ? indexKeyAtFraction(keys, present, (clientY - top) / height) : undefined
    // Small moves within one letter end here, without another tick or jump.
    if (!found || found.key === reached.current) return
    reached.current = found.key
    setActive(found.key)
    void selectionHaptic('tick')
    // A letter that the list lacks is still shown and felt, but leads nowhere.
    if (found.jump) onJump(found.key)
  }
  const end = () => {
    // A release without a press before it, or a second end, does nothing.
    if (reached.current === undefined) return
    void selectionHaptic('end')
    reached.current = undefined
    setActive(undefined)
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out freely.
    <div
      role="group"
      aria-label={tr('按首字母快速跳转')}
      className={styles.bar}
      onPointerDown={(event) => {
        // Null opens the way for moves, which `undefined` blocks, and equals no letter, so the
        // first one found counts as new.
        reached.current = null
        void selectionHaptic('start')
        capturePointer(event)
        evaluate(event)
      }}
      onPointerMove={(event) => void (reached.current !== undefined && evaluate(event))}
      onPointerUp={end}
      onPointerCancel={end}
    >
      {keys.map((key, at) => (
        <button
          key={key}
          type="button"
          className={styles.key}
          aria-label={`${tr('跳到')} ${key === otherIndexKey ? tr('其他') : key}`}
          aria-disabled={!present.has(key)}
          aria-current={key === active || undefined}
          tabIndex={present.has(key) ? 0 : -1}
          data-distance={activeAt < 0 ? reach : Math.min(reach, Math.abs(at - activeAt))}
          onClick={({ detail }) => {
            // A finger has jumped already.
            if (detail === 0 && present.has(key)) onJump(key)
          }}
        >
          {key}
        </button>
      ))}
      {active !== undefined && (
        <span
          className={styles.bubble}
          style={{ top: `${((activeAt + 0.5) / keys.length) * 100}%` }}
          data-absent={!present.has(active) || undefined}
          aria-hidden="true"
        >
          {active}
        </span>
      )}
    </div>
  )
}
