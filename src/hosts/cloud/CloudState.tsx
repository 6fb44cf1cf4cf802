/*
 * Shows one view of the instance's snapshot, picked by the first condition that holds: deletion,
 * then a halt, then any other workspace, then a failed connection, and last the offer to claim
 * one. The order matters, since a halted or deleting workspace would also pass the plain workspace
 * check. Claims and restarts go through useCloudOrders, whose late word still tells of a failure
 * after the user has left.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { ErrorState } from '#ui/kit/EmptyState.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useStore } from '#ui/useStore.ts'
import type { CloudInstance } from './CloudInstance.ts'
import { CloudHaltedBanner } from './CloudNotice.tsx'
import styles from './CloudState.module.css'
import { cloudClaimNotice } from './cloudTexts.ts'
import { useCloudOrders } from './useCloudOrders.ts'

/** An assistant in the cloud while it can't be talked to: none yet, on its way, going, or in trouble. */
export function CloudState({ instance }: { instance: CloudInstance }) {
  const tr = useTr()
  const { workspace, config, connectionError, work, workError } = useStore(instance)
  const orders = useCloudOrders(instance)
  if (workspace?.state === 'deleting') {
    return <Waiting title={tr('正在注销云 Nimbra…')} text={tr('正在清除云 Nimbra 的文件与资料，请稍候。')} />
  }
  if (workspace?.halted)
    return <CloudHaltedBanner instance={instance} halted={workspace.halted} onRestart={orders.restart} />
  if (workspace) {
    // Generation 1 in "provisioning" reads as being prepared; generation 2, or an "error" at any
    // generation, reads as being restored, with the promise that files are kept.
    const isNew = workspace.state !== 'error' && workspace.generation <= 1
    return (
      <Waiting
        title={tr(isNew ? '正在准备你的云 Nimbra…' : '正在恢复连接，你的文件和对话仍保留。')}
        text={connectionError}
      />
    )
  }
  // Once a config is known, a failed connection no longer takes over the view and the claim offer
  // below stays.
  if (connectionError && !config)
    return <ErrorState scene="message" message={connectionError} onRetry={() => void instance.look()} />
  // Undefined until the config is there, '' while claims are open, else an untranslated reason
  // such as the one for "full". Only '' enables the button, and a workError that says the same as
  // the notice isn't shown twice.
  const notice = config && cloudClaimNotice(config)
  return (
    <div className={styles.claim}>
      <h3>{tr('你暂未拥有云 Nimbra')}</h3>
      <p>{tr('一个属于你的独立云端工作空间。随时打开，接着上一次的任务。')}</p>
      {notice && <Notice tone="warning">{tr(notice)}</Notice>}
      {workError && workError !== tr(notice ?? '') && <Notice tone="danger">{workError}</Notice>}
      <Button
        kind="primary"
        size="tall"
        wide
        busy={work === 'claim'}
        disabled={!config || notice !== ''}
        onClick={() => void orders.claim()}
      >
        {tr(work === 'claim' ? '正在领取…' : '领取我的云 Nimbra')}
      </Button>
    </div>
  )
}

const Waiting = ({ title, text }: { title: string; text?: string }) => (
  <div role="status" className={styles.waiting}>
    <Spinner size={20} />
    <h3>{title}</h3>
    {text && <p>{text}</p>}
  </div>
)
