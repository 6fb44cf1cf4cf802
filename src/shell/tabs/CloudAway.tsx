/*
 * Stands in for a cloud conversation while its host can't be reached. What the instance remembers
 * decides the page: with a last conversation and no title it shows a read-only preview, otherwise
 * a header over a skeleton or the connection error. Both offer the same retry.
 */
import type { CloudHosts } from '#hosts/cloud/CloudHosts.ts'
import { cloudInstanceFor } from '#hosts/cloud/CloudInstance.ts'
import { CloudNotice } from '#hosts/cloud/CloudNotice.tsx'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { ErrorState } from '#ui/kit/EmptyState.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { Fetched } from '#ui/panes/Fetched.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './CloudAway.module.css'
import { cloudLastChat } from './screens.ts'

interface Props {
  ctl: MultiNodeController
  clouds: CloudHosts
  /** Of something other than the conversation with the assistant itself. */
  title?: string
  onBack: () => void
}

/** The assistant in the cloud is being found, or started, again. Until then its last words can be read. */
export function CloudAway({ ctl, clouds, title, onBack }: Props) {
  const tr = useTr()
  const instance = useController(ctl, cloudInstanceFor)
  const { last, connectionError } = useStore(instance)
  // Asks for the instance and loads the list of cloud hosts too, since this page goes away only
  // when its caller finds a host to use.
  const retry = () => {
    void instance.look()
    clouds.load()
  }
  // A given title rules out the preview even where a last conversation is known, because that
  // conversation belongs to the assistant and not to the page so named.
  if (!last || title !== undefined) {
    return (
      <>
        <PageHeader title={title ?? tr('我的云 Nimbra')} onBack={onBack} />
        {connectionError ? (
          <ErrorState scene="message" message={connectionError} onRetry={retry} />
        ) : (
          <>
            <CloudNotice instance={instance} />
            <ConversationSkeleton transcript />
          </>
        )}
      </>
    )
  }
  // False after a connection error: a skeleton would promise that something is still loading,
  // while the header already offers the retry.
  const waiting = !connectionError && <ConversationSkeleton transcript />
  return (
    <div className={styles.page}>
      <PageHeader
        title={tr('我的云 Nimbra')}
        note={tr('上次对话 · 只读预览')}
        onBack={onBack}
        actions={
          connectionError && (
            <Button size="small" onClick={retry}>
              {tr('重试')}
            </Button>
          )
        }
      />
      <CloudNotice instance={instance} />
      <Fetched
        key={last.workspaceId}
        screen={cloudLastChat}
        waiting={waiting}
        ctl={ctl}
        identity={last}
        fallback={waiting}
      />
    </div>
  )
}
