import { useSyncExternalStore } from 'react'
import styles from './markdown.module.css'
import { typesetter } from './typesetter.ts'

/** A formula; its source stands in its place until the typesetter has arrived. */
export function Formula({ source, isBlock = false }: { source: string; isBlock?: boolean }) {
  const typeset = useSyncExternalStore(typesetter.subscribe, typesetter.snapshot)
  if (!typeset) return <code className={isBlock ? styles.waitingFormula : undefined}>{source}</code>
  return (
    <span
      className={isBlock ? styles.formula : undefined}
      role="math"
      aria-label={source}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the typesetter escapes the source
      dangerouslySetInnerHTML={{ __html: typeset(source, isBlock) }}
    />
  )
}
