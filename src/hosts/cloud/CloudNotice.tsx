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
import { type CloudRestartView, isRestarting } from './CloudRestartView.ts'
import styles from './CloudState.module.css'
import { cloudStopReason } from './cloudTexts.ts'

/** How the assistant in the cloud stands, above its conversation; nothing while all is well. */
export function CloudNotice({ instance }: { instance: CloudInstance }) {
  const tr = useTr()
  const { workspace, connectionError, restart, hasReturned, workError } = useStore(instance)
  const closable = (text: ReactNode, more?: ReactNode) => (
    <Notice tone="info">
      <span className={styles.closable}>
        <span>{text}</span>
        {more}
        <IconButton icon="close" size={16} label={tr('关闭')} onClick={instance.dismissRestart} />
      </span>
    </Notice>
  )
  return (
    <div className={styles.notices}>
      {connectionError ? (
        <Notice tone="warning">{connectionError}</Notice>
      ) : isRestarting(restart) ? (
        <Notice>{tr('正在重启云 Nimbra…')}</Notice>
      ) : workspace?.halted ? (
        <CloudHaltedBanner instance={instance} halted={workspace.halted} />
      ) : (
        workspace &&
        workspace.state !== 'ready' && <Notice>{tr('正在恢复连接，你的文件和对话仍保留。')}</Notice>
      )}
      {workError && <Notice tone="danger">{workError}</Notice>}
      {restart && !isRestarting(restart)
        ? closable(
            restartText(restart, tr),
            restart.phase === 'uncertain' && (
              <Button size="small" onClick={() => void instance.restart()}>
                {tr('重试')}
              </Button>
            ),
          )
        : hasReturned &&
          closable(tr('云端环境已重新连接。上一条消息如未收到回复，请先核对执行结果；系统不会自动重发。'))}
    </div>
  )
}

function restartText({ phase, message, reason = '' }: CloudRestartView, tr: (text: string) => string) {
  if (phase === 'done') return tr('云 Nimbra 已重启。重启前没回完的消息不会自动重发。')
  if (phase === 'uncertain') return tr('网络不稳，没能确认是否已开始重启。再点一次不会重复重启。')
  return message ?? tr('重启没有成功：') + cloudStopReason(reason, tr)
}

interface HaltedProps {
  instance: CloudInstance
  halted: NonNullable<CloudWorkspace['halted']>
}

export function CloudHaltedBanner({ instance, halted: { reason, retryAt } }: HaltedProps) {
  const tr = useTr()
  const today = useToday()
  const work = useStore(instance, ({ work }) => work)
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
        <Button size="small" busy={work !== undefined} onClick={() => void instance.restart()}>
          {tr('重启云 Nimbra')}
        </Button>
      </span>
    </Notice>
  )
}
