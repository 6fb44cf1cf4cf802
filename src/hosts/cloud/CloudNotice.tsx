/*
 * Turns the state of a CloudInstance into notices above the conversation. Up to three can stack:
 * one on how things stand now, one on why the last order failed, and a closable one on how a
 * restart ended or that the assistant came back by itself. The restart order comes from
 * useCloudOrders and is also handed to the banner for a halted assistant.
 */
import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { CloudWorkspace } from '#relay/cloud/workspaces.ts'
import { formatChatTime } from '#shared/im/chatTimes.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import type { CloudInstance } from './CloudInstance.ts'
import { isRestarting, restartText } from './CloudRestartView.ts'
import styles from './CloudState.module.css'
import { cloudStopReason } from './cloudTexts.ts'
import { useCloudOrders } from './useCloudOrders.ts'

/** How the assistant in the cloud stands, above its conversation; nothing while all is well. */
export function CloudNotice({ instance }: { instance: CloudInstance }) {
  const tr = useTr()
  const { workspace, connectionError, restart, hasReturned, workError } = useStore(instance)
  const orders = useCloudOrders(instance)
  // One close button serves both uses, since dismissRestart clears the restart and hasReturned
  // together.
  const closable = (text: ReactNode, more?: ReactNode) => (
    <Notice tone="info">
      <span className={styles.closable}>
        <span>{text}</span>
        {more}
        <IconButton icon="close" size={16} label={tr('关闭')} onClick={instance.dismissRestart} />
      </span>
    </Notice>
  )
  // The order of the first group matters. A connection error goes first, as the workspace known
  // then may be out of date. A running restart goes before halted, so that a halted assistant
  // being restarted shows progress and not the restart button again.
  return (
    <div className={styles.notices}>
      {connectionError ? (
        <Notice tone="warning">{connectionError}</Notice>
      ) : isRestarting(restart) ? (
        <Notice>{tr('正在重启云 Nimbra…')}</Notice>
      ) : workspace?.halted ? (
        <CloudHaltedBanner instance={instance} halted={workspace.halted} onRestart={orders.restart} />
      ) : (
        workspace &&
        workspace.state !== 'ready' && <Notice>{tr('正在恢复连接，你的文件和对话仍保留。')}</Notice>
      )}
      {workError && <Notice tone="danger">{workError}</Notice>}
      {restart && !isRestarting(restart)
        ? closable(
            restartText(restart, tr),
            restart.phase === 'uncertain' && (
              <Button size="small" onClick={() => void orders.restart()}>
                {tr('重试')}
              </Button>
            ),
          )
        : hasReturned &&
          closable(tr('云端环境已重新连接。上一条消息如未收到回复，请先核对执行结果；系统不会自动重发。'))}
    </div>
  )
}

interface HaltedProps {
  instance: CloudInstance
  halted: NonNullable<CloudWorkspace['halted']>
  onRestart: () => Promise<void>
}

export function CloudHaltedBanner({ instance, halted: { reason, retryAt }, onRestart }: HaltedProps) {
  const tr = useTr()
  const today = useToday()
  // Work of whatever kind keeps the button busy, because the instance ignores an order while
  // another is under way.
  const work = useStore(instance, ({ work }) => work)
  // Without a retryAt no further automatic attempt is announced, and the text points to the manual
  // restart.
  const again = retryAt
    ? tr('下次自动再试：') + formatChatTime(retryAt, false, today)
    : tr('不会再自动重试，可以手动重启。')
  return (
    <Notice tone="danger">
      <span className={styles.closable}>
        <span>
          {tr('云 Nimbra 反复中断，已暂停自动恢复。原因：')}
          {cloudStopReason(reason, tr)} {again}
        </span>
        <Button size="small" busy={work !== undefined} onClick={() => void onRestart()}>
          {tr('重启云 Nimbra')}
        </Button>
      </span>
    </Notice>
  )
}
