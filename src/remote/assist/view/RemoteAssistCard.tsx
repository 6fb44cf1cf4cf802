/*
 * Shows one assistance as a card in the chat, lets the user end it there, and tells screen readers
 * when its state changes. State and steps come from `useRemoteAssistSession`; the card itself
 * keeps the last label it knew and the error of its own attempt to end. Other steps are left to
 * what `onOpen` opens.
 */
import { useEffect, useRef, useState } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { announce } from '#ui/announce.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { IconFace } from '#ui/kit/Avatar.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useRemoteTr } from '../../remoteTr.ts'
import styles from './assist.module.css'
import { useRemoteAssistSession } from './useRemoteAssistSession.ts'

interface Props {
  ctl: MultiNodeController
  id: string
  /** The chat in which it stands. */
  conv: string
  onOpen: () => void
}

/** Stands in a direct chat for the help that one of the two gives the other. */
export function RemoteAssistCard({ ctl, id, conv, onOpen }: Props) {
  const tr = useRemoteTr()
  const { about, act, busy, error, label, openError } = useRemoteAssistSession(ctl, id, conv)
  const known = useRef<string>(undefined)
  // A friend begins on the user's computer without any tap here. While its sheet is open, that one tells it.
  useEffect(() => {
    // Leaving before `known` is set means that a failed reading neither counts as news nor
    // replaces the last good label.
    if (!about || error) return
    // The first label is only remembered. If it was 已接受，等待连接 and then becomes 协助中, the second one
    // is announced.
    const isNews = known.current !== undefined && known.current !== label
    known.current = label
    // `RemoteAssistSessionSheet` puts this attribute on its content. The id is escaped because a
    // quote in it would break the selector.
    const isInSheet = document.querySelector(`[data-assistance="${CSS.escape(id)}"]`) !== null
    if (isNews && !isInSheet) announce(`${about.role} · ${label}`)
  }, [label])
  const [failure, setFailure] = useState<string>()
  // A pending invitation is cancelled or declined, not ended, so the button waits for a later
  // state.
  const canEnd = about?.isOpen && about.state !== 'pending'
  const problem = about?.isClosed ? undefined : (failure ?? openError)
  const end = async () => {
    setFailure(undefined)
    // `act` hands back its failure as `error`; after a success that is undefined and the notice
    // stays away.
    setFailure((await act('end', conv)).error)
  }
  return (
    <div className={styles.card}>
      <button type="button" className={styles.open} onClick={onOpen}>
        <IconFace icon="laptop" size={40} />
        <span className={styles.words}>
          <b>{tr('远程协助')}</b>
          <span>{about?.role ?? tr('点击查看邀请详情')}</span>
          {about?.hostName && <span className={styles.place}>{about.hostName}</span>}
          <span className={styles.state}>
            <Tag tone={about?.isLive ? 'ai' : 'plain'}>{label}</Tag>
            <span className={styles.more}>{tr(about?.isClosed ? '查看详情' : '查看邀请')}</span>
          </span>
        </span>
      </button>
      {canEnd && (
        <Button
          ref={ignoreEarlyTaps}
          wide
          busy={busy === 'end'}
          disabled={Boolean(busy)}
          onClick={() => void end()}
        >
          {tr(busy === 'end' ? '正在处理…' : '结束协助')}
        </Button>
      )}
      {problem && <Notice tone="danger">{tr(problem)}</Notice>}
    </div>
  )
}
