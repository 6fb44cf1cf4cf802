/*
 * Copies a link at a press and confirms it for 1400 ms by icon, label and a status for screen
 * readers, then turns back into a copy button.
 */
import { type MouseEvent, useEffect, useState } from 'react'
import { Icon } from '../icons/Icon.tsx'
import styles from './links.module.css'

interface Props {
  url: string
  copy: (url: string) => Promise<boolean>
  copyLabel: string
  copiedLabel: string
}

const copiedFor = 1400

export function CopyLinkButton({ url, copy, copyLabel, copiedLabel }: Props) {
  // A count, not a flag: another copy within that time changes it, so the effect starts its timer
  // anew.
  const [copies, setCopies] = useState(0)
  const isCopied = copies > 0
  const label = isCopied ? copiedLabel : copyLabel

  useEffect(() => {
    if (!copies) return
    const timer = setTimeout(() => setCopies(0), copiedFor)
    return () => clearTimeout(timer)
  }, [copies])

  const press = async (event: MouseEvent) => {
    event.preventDefault()
    event.stopPropagation()
    // A copy that rejects counts as failed, and the label stays.
    if (await copy(url).catch(() => false)) setCopies((count) => count + 1)
  }

  return (
    <button type="button" className={styles.copy} title={label} aria-label={label} onClick={press}>
      <Icon name={isCopied ? 'check' : 'copy'} size={16} />
      <span role="status" className={styles.announced}>
        {isCopied && copiedLabel}
      </span>
    </button>
  )
}
