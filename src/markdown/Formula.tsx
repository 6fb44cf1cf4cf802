import { useSyncExternalStore } from 'react'
import { scrollerOf } from '#ui/keyboard/focusedField.ts'
import { elementOfNode } from '#ui/selection/quotable.ts'
import styles from './markdown.module.css'
import { typesetter } from './typesetter.ts'

interface Props {
  source: string
  isBlock?: boolean
  /** The marks right behind it, which may not begin a line of their own. */
  marks?: string
}

/** The marks go into the last box of the formula, for a line may break behind every box. A faulty one has none. */
const withMarks = (html: string, marks: string) =>
  html.replace(/(?:<\/span>){3}$|$/, `<span class="${styles.marks}">${marks}</span>$&`)

/** A formula; its source stands in its place until the typesetter has arrived, or if it could stop the app. */
export function Formula({ source, isBlock = false, marks = '' }: Props) {
  const typeset = useSyncExternalStore(typesetter.subscribe, typesetter.snapshot)
  const html = typeset?.(source, isBlock)
  if (html === undefined) {
    return (
      <>
        <code className={isBlock ? styles.waitingFormula : undefined}>{source}</code>
        {marks}
      </>
    )
  }
  const sign = isBlock ? '$$' : '$'
  // Where nothing stands above or across anything else, as in "n = 240", the letters say it all.
  const written = /vlist|rlap/.test(html) ? sign + source + sign + marks : undefined
  return (
    <span
      data-formula={written}
      className={isBlock ? styles.formula : undefined}
      role="math"
      aria-label={source + marks}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the typesetter escapes the source
      dangerouslySetInnerHTML={{ __html: marks ? withMarks(html, marks) : html }}
    />
  )
}

const formulaAt = (node: Node) => elementOfNode(node)?.closest('[data-formula]')
const lettersOf = (text: string) => text.replace(/[\s\u200b]/g, '')

/**
 * Copies formulas as they were written if their letters alone say something else: those of 10⁶ are 106, those of ≠ are =.
 * What was written stands in their place until the browser has copied all that is selected, which is before the next
 * frame.
 */
function copyAsWritten() {
  const selection = document.getSelection()
  if (selection?.rangeCount !== 1 || selection.isCollapsed) return
  const range = selection.getRangeAt(0)
  const around = formulaAt(range.commonAncestorContainer)
  // Whoever selects a number in a formula wants no more than that.
  if (around && lettersOf(String(range)) !== lettersOf(around.textContent)) return
  const [first, last] = [formulaAt(range.startContainer), formulaAt(range.endContainer)]
  if (first) range.setStartBefore(first)
  if (last) range.setEndAfter(last)
  const exchanged = [...document.querySelectorAll<HTMLElement>('[data-formula]:has(*)')]
    .filter((formula) => range.intersectsNode(formula))
    .map((formula) => ({ drawn: formula.firstElementChild!, written: new Text(formula.dataset.formula) }))
  if (exchanged.length === 0) return
  const scroller = scrollerOf(exchanged[0]!.drawn)
  const top = scroller?.scrollTop
  // Safari takes what is exchanged at an end of the selection out of it.
  const select = () => {
    selection.removeAllRanges()
    selection.addRange(range)
  }
  for (const { drawn, written } of exchanged) drawn.replaceWith(written)
  select()
  requestAnimationFrame(() => {
    const isKept = !selection.isCollapsed
    for (const { drawn, written } of exchanged) written.replaceWith(drawn)
    if (isKept) select()
    // What is written may be lower, so that the end of the page came up.
    scroller?.scrollTo({ top })
  })
}

globalThis.document?.addEventListener('copy', copyAsWritten, true)
