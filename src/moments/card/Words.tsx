/*
 * Shows a post's text and, if it overflows its folded height, a button that opens and folds it.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import styles from './card.module.css'

/** The text of a post; a long one can be unfolded. */
export function Words({ text }: { text: string }) {
  const tr = useTr()
  const words = useRef<HTMLParagraphElement>(null)
  const [isLong, setIsLong] = useState(false)
  const [isOpen, setIsOpen] = useState(false)
  useLayoutEffect(() => {
    const { clientHeight = 0, scrollHeight = 0 } = words.current ?? {}
    // Measured only while folded: an open text may fill its box exactly, and isLong would turn
    // false and take away the button that folds it again.
    if (!isOpen) setIsLong(scrollHeight > clientHeight + 1)
  }, [isOpen, text])
  return (
    <>
      <p ref={words} className={styles.words} data-open={isOpen || undefined} dir="auto">
        {text}
      </p>
      {isLong && (
        <button
          type="button"
          className={styles.unfold}
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          {tr(isOpen ? '收起' : '全文')}
        </button>
      )}
    </>
  )
}
