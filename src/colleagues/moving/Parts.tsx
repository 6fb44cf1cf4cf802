import { type ReactNode, useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import { AgentAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import type { AiColleague } from '#people/roster/colleague.ts'
import { onPageSeen } from '#platform/appLifecycle.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import styles from './moving.module.css'
import type { Steering } from './Steering.ts'

/** Keeps what a sheet shows true: all the time while it may change, else whenever the page is looked at again. */
export function useFollowing<Value>(
  { refresh }: Pick<Steering<Value>, 'refresh'>,
  mayChange: boolean,
  pollMs = 2500,
) {
  useVisiblePolling(refresh, pollMs, mayChange)
  useEffect(() => onPageSeen(() => void refresh()), [refresh])
}

/** Whom a sheet is about. */
export const ColleagueHead = ({
  colleague: { avatar, name, title },
}: {
  colleague: Pick<AiColleague, 'avatar' | 'name' | 'title'>
}) => (
  <div className={styles.who}>
    <AgentAvatar name={name} avatar={avatar} size={48} />
    <span>
      <b>{name}</b>
      <small>{title}</small>
    </span>
  </div>
)

interface StateProps {
  title: string
  percent?: number
  /** Names the bar for assistive technology. */
  progress: string
  children?: ReactNode
}

/** What is going on, and how far it has come. */
export const StateOfThings = ({ children, percent, progress, title }: StateProps) => (
  <div className={styles.state}>
    <div className={styles.line} role="status">
      <b>{title}</b>
      {percent !== undefined && <span>{percent}%</span>}
    </div>
    {percent !== undefined && <progress max={100} value={percent} aria-label={progress} />}
    {children}
  </div>
)

export const Hint = ({ children }: { children: ReactNode }) => <p className={styles.hint}>{children}</p>

/** A computer with a folder on it. */
export function PlaceLine({ label, host, cwd }: { label: string; host: string; cwd: string }) {
  return (
    <p className={styles.place}>
      <span>{label}: </span>
      {host}
      <br />
      <span dir="ltr">{cwd}</span>
    </p>
  )
}

/** Why the last look failed, with a way to look again. */
export function ReadProblem({ text, label, onRetry }: { text: string; label: string; onRetry: () => void }) {
  const tr = useTr()
  return (
    <>
      <Notice tone="danger">{tr(text)}</Notice>
      <div>
        <Button size="small" icon="refresh" onClick={onRetry}>
          {label}
        </Button>
      </div>
    </>
  )
}
