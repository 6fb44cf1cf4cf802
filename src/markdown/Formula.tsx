import { useSyncExternalStore } from 'react'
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
  return (
    <span
      className={isBlock ? styles.formula : undefined}
      role="math"
      aria-label={source + marks}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the typesetter escapes the source
      dangerouslySetInnerHTML={{ __html: marks ? withMarks(html, marks) : html }}
    />
  )
}
