/*
 * Shows the sessions that a ClaudeDesk holds for one Mac, and keeps that desk following the
 * computer while the pane is active. The rows, the loading state and the error come from
 * desk.sessions; the header button, the pull gesture and the retry all call the same refresh.
 * Opening a session, starting a new one and going back are left to the caller.
 */
import { useContext, useEffect } from 'react'
import { hostName } from '#hosts/manage/computers.ts'
import { useTr } from '#i18n/locale.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { usePullToRefresh } from '#ui/gestures/usePullToRefresh.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Listed } from '#ui/kit/Listed.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { trackBottomChrome } from '#ui/pageChrome.ts'
import { useStore } from '#ui/useStore.ts'
import styles from '../../sessions/SessionList.module.css'
import type { ClaudeSession } from '../claudeSession.ts'
import type { ClaudeDesk } from './ClaudeDesk.ts'
import { ClaudeSessionCard } from './ClaudeSessionCard.tsx'
import own from './ClaudeSessionList.module.css'

interface Props {
  host: HostRow
  desk: ClaudeDesk
  /** The session that is open now. */
  current?: string
  /** What is open stands beside the list. */
  isBeside: boolean
  /**
   * Can't be reached while the host is offline, as the button is disabled then.
   */
  onNew: () => void
  onOpen: (session: ClaudeSession) => void
  /**
   * Leads to the choice of computers, as its label in the header says.
   */
  onBack: () => void
}

/** The native sessions of a Mac, in its own order. */
export function ClaudeSessionList({ host, desk, current, isBeside, onNew, onOpen, onBack }: Props) {
  const tr = useTr()
  // Taken off its object and called bare here, so it has to work without a receiver.
  const { refresh } = desk.sessions
  const list = useStore(desk.sessions)
  const { rows, isLoading } = list
  // An old error is hidden while a new attempt is running. Only the prefix is added here; the
  // error itself is a text key that goes through the translation too.
  const error = !isLoading && list.error ? tr('加载失败：') + tr(list.error) : ''
  const pull = usePullToRefresh(refresh)
  // Tells whether this pane is the active one; a list that stays mounted behind another page gets
  // false.
  const shown = useContext(PaneActiveContext)
  // The function that follow returns is the effect's cleanup, so it must be handed back, or the
  // watchers would pile up with each showing. Becoming active again calls follow anew, which also
  // reads everything afresh.
  useEffect(() => (shown ? desk.follow() : undefined), [desk, shown])
  // The error has one place at a time. With rows it stands in a notice above them and Listed gets
  // an empty one, so the old rows stay visible; without rows Listed gets it along with the retry.
  return (
    <div className={styles.page} data-beside={isBeside || undefined}>
      <div
        ref={pull.containerRef}
        className={styles.list}
        data-solid-headers={isBeside || undefined}
        {...pull.handlers}
      >
        <PageHeader
          title="Claude"
          note={`${hostName(host, tr)} · ${tr('原生会话')}`}
          backLabel={tr('切换电脑')}
          onBack={onBack}
          actions={
            <IconButton
              icon="refresh"
              label={tr('刷新')}
              aria-busy={isLoading || undefined}
              onClick={() => void refresh()}
            />
          }
        />
        {pull.indicator}
        {error && rows.length > 0 && (
          <div className={styles.failure}>
            <Notice tone="danger">{error}</Notice>
          </div>
        )}
        <Listed
          list={{ ...list, error: rows.length > 0 ? '' : error }}
          onRetry={() => void refresh()}
          scene="code"
          empty={tr('还没有 Claude Desktop 对话。')}
        >
          <div className={own.sessions}>
            <Card>
              {rows.map((session) => (
                <ClaudeSessionCard
                  key={session.id}
                  session={session}
                  isCurrent={session.id === current}
                  onOpen={onOpen}
                />
              ))}
            </Card>
          </div>
        </Listed>
      </div>
      <div className={styles.fade} />
      <div className={styles.new}>
        <Button
          ref={(button) => (button ? trackBottomChrome(button) : undefined)}
          kind="primary"
          size="tall"
          disabled={!host.online}
          onClick={onNew}
        >
          {tr('＋ 新建 Claude 对话')}
        </Button>
      </div>
    </div>
  )
}
