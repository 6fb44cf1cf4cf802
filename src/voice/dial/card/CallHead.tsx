import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Glyph } from '#ui/icons/Glyph.tsx'
import { Icon } from '#ui/icons/Icon.tsx'
import { LiveDots } from '#ui/kit/Dot.tsx'
import styles from './callCard.module.css'
import type { CallTone } from './dialCardState.ts'

interface Props {
  glyph: string
  tone: CallTone
  name: string
  /** What else tells the call from others; empty parts are left out. */
  facts: readonly (string | undefined)[]
  state: string
  /** Something goes on right now. */
  isAlive?: boolean
  clock?: string | undefined
  /** What can be done about the call, or has become of the message. */
  children?: ReactNode
}

const toneIcons = { ok: 'check', warn: 'warn', error: 'warn' } as const

/** Who is called, and how that stands. */
export function CallHead({ glyph, tone, name, facts, state, isAlive, clock, children }: Props) {
  const tr = useTr()
  const icon = tone === 'neutral' || tone === 'running' ? undefined : toneIcons[tone]
  const known = facts.filter(Boolean).join(' · ')
  return (
    <header className={styles.head} data-tone={tone}>
      <span className={styles.tile}>
        <Glyph char={glyph} size={18} />
      </span>
      <div className={styles.who}>
        <h3 className={styles.name}>{name}</h3>
        {known && <p className={styles.facts}>{known}</p>}
        <p className={styles.state}>
          {isAlive && <LiveDots />}
          {icon && <Icon name={icon} size={14} />}
          <span role="status">{tr(state)}</span>
          {clock && <span>{clock}</span>}
        </p>
      </div>
      {children}
    </header>
  )
}
