import type { ReactNode } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import { Pulse } from '../Pulse.tsx'
import styles from './ActivityCard.module.css'
import { activityTone } from './workStatus.ts'

const toneIcons = { ok: 'check', warn: 'warn', err: 'close', muted: undefined } as const

/** A state in a word, in the colour that tells whether anybody has to care. */
export function ActivityPill({ status, text }: { status: string; text: string }) {
  const tone = activityTone(status)
  const icon = tone !== 'live' && toneIcons[tone]
  return (
    <span className={styles.pill} data-tone={tone}>
      {tone === 'live' && <Pulse />}
      {icon && <Icon name={icon} size={12} />}
      {text}
    </span>
  )
}

interface Props {
  title: string
  status: string
  statusLabel: string
  detail: string
  /** What it consists of. */
  children?: ReactNode
}

/** One thing that a colleague has under way. */
export const ActivityCard = ({ title, status, statusLabel, detail, children }: Props) => (
  <li className={styles.card}>
    <div className={styles.head}>
      <b>{title}</b>
      <ActivityPill status={status} text={statusLabel} />
    </div>
    <p>{detail}</p>
    {children}
  </li>
)
