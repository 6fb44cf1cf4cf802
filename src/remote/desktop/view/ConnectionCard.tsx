/*
 * Shows how the connection stands, with a spinner while it is being made or restored and a button
 * to reconnect once it has failed. It keeps no state of its own: phase and message come from the
 * snapshot, and both buttons only call back to the owner.
 */
import { Button } from '#ui/kit/Button.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { tellUnasked } from '#ui/tellNews.ts'
import { useRemoteTr } from '../../remoteTr.ts'
import type { RemoteDesktopSnapshot } from '../session/snapshot.ts'
import styles from './ConnectionCard.module.css'
import { type NamedComputer, useDesktopText } from './desktopText.ts'

interface Props {
  snapshot: RemoteDesktopSnapshot
  computer: NamedComputer
  onReconnect: () => void
  onBack: () => void
}

/**
 * Phases that are not listed, such as checking and connecting, share the general title in the
 * markup.
 */
const titles: Partial<Record<RemoteDesktopSnapshot['phase'], string>> = {
  error: '暂时无法连接',
  reconnecting: '正在恢复连接',
}

/** Stands in front of the picture for as long as there is no connection. */
export function ConnectionCard({ snapshot, computer, onReconnect, onBack }: Props) {
  const { phase, message } = snapshot
  const tr = useRemoteTr()
  const say = useDesktopText(computer)
  const hasFailed = phase === 'error'
  // The phase is the card's key, so a new phase mounts a new element and the ref is called again
  // for it.
  return (
    <div className={styles.cover}>
      <div key={phase} ref={tellUnasked} role={hasFailed ? 'alert' : 'status'} className={styles.card}>
        {!hasFailed && <Spinner size={24} />}
        <h2 className={styles.title}>{tr(titles[phase] ?? '连接你的电脑')}</h2>
        <p className={styles.message}>{say(message)}</p>
        <div className={styles.buttons}>
          <Button onClick={onBack}>{tr('返回')}</Button>
          {hasFailed && (
            <Button kind="primary" onClick={onReconnect}>
              {tr('重新连接')}
            </Button>
          )}
        </div>
      </div>
    </div>
  )
}
