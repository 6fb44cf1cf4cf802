/*
 * Shows a status line while the conversation has a batch of uploads, with its position, its total
 * and a button that cancels it.
 */
import { useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useConv } from '../ChatContext.ts'
import styles from './Preparing.module.css'

/** How far the files of a message to an assistant have got, which leaves only with all of them. */
export function Preparing() {
  const tr = useTr()
  const conv = useConv()
  const { uploads } = useIm().messaging.sending
  // Batches are found by conversation, so one that belongs to another chat doesn't show here.
  const batch = useStore(uploads, ({ batches }) => batches.get(conv))
  if (!batch) return null
  // A batch can still be listed while it is being cancelled. The button is disabled then, so that
  // a second tap doesn't ask again.
  const { index, isCancelling, name, total } = batch
  return (
    <div ref={ignoreEarlyTaps} role="status" className={styles.line} title={name}>
      <span className={styles.what}>{tr(isCancelling ? '取消中' : '正在准备附件，全部就绪后发送')}</span>
      <span className={styles.count}>
        {index} / {total}
      </span>
      <Button
        kind="text"
        size="small"
        disabled={isCancelling}
        onClick={() => uploads.cancelPrivateBatch(conv)}
      >
        {tr('取消')}
      </Button>
    </div>
  )
}
