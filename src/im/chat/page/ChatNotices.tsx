import { useTr } from '#i18n/locale.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import { useController } from '#relay/useController.ts'
import { tellOverDialogs } from '#ui/layers/coverForReaders.ts'
import { tellUnasked } from '#ui/tellNews.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useThread } from '../ChatContext.ts'
import { useIsGone } from '../group/useIsGone.ts'
import styles from './ChatNotices.module.css'
import { InviteNotice } from './InviteNotice.tsx'

/** Lines that tell what has just happened. They lie over the thread, so that nothing moves when they come and go. */
export function ChatNotices() {
  const { additions } = useIm().messaging.groups
  const { batches } = useStore(additions)
  return (
    <>
      <Told />
      {batches.map((batch) => (
        <InviteNotice key={batch.id} batch={batch} />
      ))}
      <PullFailure />
    </>
  )
}

/** Tells what has just happened on a page that lies over the chat, which draws nothing meanwhile. */
export const PageNotice = () => (
  <div className={styles.overPage}>
    <Told />
  </div>
)

function Told() {
  const text = useStore(useIm().messaging.notice, (notice) => notice.text)
  return (
    <div role="status" className={styles.told}>
      {text && (
        <p key={text} ref={tellOverDialogs} className={styles.line}>
          {text}
        </p>
      )}
    </div>
  )
}

function PullFailure() {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const thread = useThread()
  const hasFailed = useStore(thread, (view) => view.hasFailed && !view.isInPast)
  // Without a link the app says so already, and tries again by itself.
  const hasLink = useController(ctl, ({ imStatus }) => isLinked(imStatus))
  const isGone = useIsGone()
  if (!hasFailed || !hasLink || isGone) return null
  return (
    <button
      ref={tellUnasked}
      type="button"
      className={`${styles.line} ${styles.retry}`}
      onClick={() => void messaging.threads.catchUp(thread.conv)}
    >
      {tr('拉取失败')} · {tr('重试')}
    </button>
  )
}
