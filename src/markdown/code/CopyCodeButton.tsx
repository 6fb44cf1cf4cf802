/*
 * Copies code on a click and shows the confirmation for copiedFor milliseconds before the button
 * returns to its first state.
 */
import { type MouseEvent, useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { copyToClipboard } from '#ui/texts/copyToClipboard.ts'
import styles from './code.module.css'

interface Props {
  code: string
  copiedLabel: string
  copiedFor: number
  /** For assistive technology, where "copy" alone doesn't say what. */
  label?: string
}

/** Says that it copied only when the text is on the clipboard. */
export function CopyCodeButton({ code, copiedLabel, copiedFor, label }: Props) {
  const tr = useTr()
  // A count and not a flag: another copy while the label stands changes it, so the effect clears
  // the old timer and the time starts over.
  const [copies, setCopies] = useState(0)
  useEffect(() => {
    if (!copies) return
    const timer = setTimeout(() => setCopies(0), copiedFor)
    return () => clearTimeout(timer)
  }, [copies, copiedFor])

  const copy = async (event: MouseEvent) => {
    // Surroundings with a click handler of their own don't react to the copy as well.
    event.stopPropagation()
    if (await copyToClipboard(code)) setCopies((count) => count + 1)
  }

  // After a copy the aria-label goes, so that the visible confirmation becomes the button's name.
  return (
    <button type="button" className={styles.copy} aria-label={copies ? undefined : label} onClick={copy}>
      {!copies && <Icon name="copy" size={14} full />}
      {copies ? copiedLabel : tr('复制')}
    </button>
  )
}
