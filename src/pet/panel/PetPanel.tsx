import { useState } from 'react'
import type { RunningSession, RunningView } from '#hosts/running/RunningSessions.ts'
import { useTr } from '#i18n/locale.ts'
import { Badge } from '#ui/kit/Badge.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './PetPanel.module.css'

interface UnreadChat {
  id: string
  label: string
  unread: number
  firstUnreadSeq?: number
}

interface Props {
  running: RunningView
  chats: readonly UnreadChat[]
  chatsState: 'loading' | 'ready' | 'unavailable'
  onOpenRun: (run: RunningSession) => void
  onOpenChat: (chat: UnreadChat) => void
  onSettings: () => void
  close: Close
}

/** What is at work on the user's computers, and what is unread. */
export function PetPanel({ running, chats, chatsState, onOpenRun, onOpenChat, onSettings, close }: Props) {
  const tr = useTr()
  const { loading, runs, unavailable } = running
  return (
    <Sheet
      title={tr('桌宠')}
      close={close}
      controls={
        <span className={styles.controls}>
          <IconButton icon="settings" label={tr('设置')} onClick={onSettings} />
          <IconButton icon="close" label={tr('关闭')} onClick={close} />
        </span>
      }
    >
      <div className={styles.content}>
        {(loading || runs.length > 0 || unavailable.length === 0) && (
          <Section title={tr('进行中的任务')}>
            {runs.length > 0 && (
              <Card>
                {runs.map((run) => (
                  <RunRow key={`${run.device} ${run.runId}`} run={run} onOpen={() => onOpenRun(run)} />
                ))}
              </Card>
            )}
            {loading ? (
              <p className={styles.note} role="status">
                {tr('加载中…')}
              </p>
            ) : (
              runs.length === 0 && <p className={styles.note}>{tr('当前没有进行中的任务')}</p>
            )}
          </Section>
        )}
        {unavailable.length > 0 && <Unavailable names={unavailable} />}
        {(chats.length > 0 || chatsState !== 'ready') && (
          <Section title={tr('未读消息')}>
            {chats.length > 0 && (
              <Card>
                {chats.map((chat) => (
                  <Row
                    key={chat.id}
                    title={chat.label || tr('聊天')}
                    value={<Badge count={chat.unread || 1} />}
                    onClick={() => onOpenChat(chat)}
                  />
                ))}
              </Card>
            )}
            {chatsState === 'loading' && (
              <div className={styles.waiting} aria-busy="true" role="status" aria-label={tr('加载中…')}>
                <span />
                <span />
              </div>
            )}
            {chatsState === 'unavailable' && <p className={styles.note}>{tr('暂时无法读取未读消息')}</p>}
          </Section>
        )}
      </div>
    </Sheet>
  )
}

function RunRow({ run, onOpen }: { run: RunningSession; onOpen: () => void }) {
  const tr = useTr()
  const isAssistant = run.world === 'workspace'
  const kind = isAssistant ? tr('助理') : run.colleague ? tr('AI同事') : 'Code'
  return (
    <Row
      title={run.title || tr(isAssistant ? '助理' : '新对话')}
      note={`${run.hostLabel} · ${kind}`}
      onClick={onOpen}
    />
  )
}

function Unavailable({ names }: { names: readonly string[] }) {
  const tr = useTr()
  const [isOpen, setIsOpen] = useState(false)
  return (
    <Section
      title={`${tr('暂时无法读取任务')}（${names.length}）`}
      open={isOpen}
      onToggle={() => setIsOpen(!isOpen)}
    >
      <Card>
        {names.map((name, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two computers may have one name, and rows have no state.
          <Row key={`${at} ${name}`} title={name} />
        ))}
      </Card>
    </Section>
  )
}
