import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { revealText } from '#shared/text/revealText.ts'
import styles from './RevealedText.module.css'

/** A text of which nothing can hide from the one who has to agree to it. */
export function RevealedText({ text }: { text: string }) {
  const tr = useTr()
  return revealText(text).map((piece, index) => {
    const key = index
    if (piece.kind === 'text') return piece.text
    if (piece.kind === 'emptyLines') {
      return (
        <span key={key} className={styles.lines}>
          {fillPlaceholders(tr('{n} 个空行'), { n: piece.count })}
        </span>
      )
    }
    return (
      <mark key={key} className={styles.hidden}>
        {piece.code}
        {piece.count > 1 && `×${piece.count}`}
      </mark>
    )
  })
}
