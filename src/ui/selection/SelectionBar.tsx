/*
 * Draws the buttons beside a selected text and reports the pressed one. It holds no state and
 * never touches the selection: place, text and problem come in as props, and the caller acts on
 * what `onAction` tells. A problem disables quoting and is shown after the buttons, while copying
 * stays possible.
 */
import type { Ref } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { tellNews } from '../tellNews.ts'
import type { QuoteProblem } from './limits.ts'
import type { BarPlace } from './placement.ts'
import styles from './selection.module.css'

export type SelectionAction = 'copy' | 'quote' | 'result'

/**
 * `takesResult` has three states: missing leaves the button out, false shows it disabled, true
 * lets it be pressed.
 */
interface Props {
  ref?: Ref<HTMLDivElement>
  place: BarPlace
  text: string
  /**
   * Undefined when the text may be quoted; otherwise its `n` fills the placeholder of the
   * translated message.
   */
  problem: QuoteProblem | undefined
  /** Whether the text can become a result; missing where there are none. */
  takesResult?: boolean
  onAction: (action: SelectionAction) => void
}

/** The buttons beside a selected text. */
export function SelectionBar({ ref, place, text, problem, takesResult, onAction }: Props) {
  const tr = useTr()
  // `data-above` becomes undefined instead of false, because React would write false out as an
  // attribute that is present. The key on the problem makes a new paragraph for another message,
  // so its ref is called again.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out freely.
    <div
      ref={ref}
      role="group"
      aria-label={tr('选择文字')}
      className={styles.bar}
      data-above={place.isAbove || undefined}
      style={{ left: place.x, top: place.y }}
      // The selection stays while a button is pressed.
      onPointerDown={(event) => event.preventDefault()}
      onMouseDown={(event) => event.preventDefault()}
    >
      <div className={styles.buttons}>
        <button type="button" aria-label={tr('复制所选文字')} onClick={() => onAction('copy')}>
          {tr('复制')}
        </button>
        <button
          type="button"
          aria-label={tr('引用所选文字')}
          disabled={!text || problem !== undefined}
          onClick={() => onAction('quote')}
        >
          {tr('引用')}
        </button>
        {takesResult !== undefined && (
          <button type="button" disabled={!takesResult} onClick={() => onAction('result')}>
            {tr('加入成果')}
          </button>
        )}
      </div>
      {problem && (
        <p key={problem.text} ref={tellNews} role="status" className={styles.problem}>
          {fillPlaceholders(tr(problem.text), { n: problem.n })}
        </p>
      )}
    </div>
  )
}
