/*
 * Draws the bars above and below the thread while messages are chosen. Both read the selection
 * store of the same visit, so a running deletion locks the header and the actions together.
 * Deleting is handed to deleteChosen, which writes its progress back into that store for the lower
 * bar to show. Forwarding opens a layer with the chosen messages and leaves the selection as it
 * is.
 */
import { useTr } from '#i18n/locale.ts'
import { hasExpiredMedia } from '#shared/im/mediaExpiry.ts'
import { counted } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { useBackHandler } from '#ui/layers/back.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import { useChatTitle } from '../../useChatTitle.ts'
import { useConv, useConversation, useThread, useVisit } from '../ChatContext.ts'
import { deleteChosen } from './deleteMessages.ts'
import styles from './SelectionBars.module.css'
import { SelectToHereButton } from './SelectToHereButton.tsx'

/** Takes the place of the chat's header while messages are chosen. */
export function SelectionHeader() {
  const tr = useTr()
  const { selection } = useVisit()
  const title = useChatTitle(useConv(), useConversation())
  const { anchor, deleted, seqs } = useStore(selection)
  // Compared with undefined because 0 messages done is a running deletion too.
  const isBusy = deleted !== undefined
  // The handler returns true in either case, but during a deletion it leaves the selection alone.
  useBackHandler(() => {
    if (!isBusy) selection.end()
    return true
  })
  return (
    <PageHeader
      leading={
        <button type="button" className={styles.cancel} disabled={isBusy} onClick={selection.end}>
          {tr('取消')}
        </button>
      }
      title={
        <>
          {tr('已选')} <span role="status">{counted(seqs?.size ?? 0, tr('条'))}</span>
        </>
      }
      note={title}
    >
      <p className={styles.guide}>
        {tr(
          anchor === undefined
            ? '先点选一条消息，作为连续选择的起点'
            : '已设起点 · 滑动后点「选择到此」，可点圆圈微调',
        )}
      </p>
    </PageHeader>
  )
}

/** Takes the place of the composer while messages are chosen. */
export function SelectionActionBar() {
  const tr = useTr()
  const visit = useVisit()
  const confirm = useConfirm()
  const { rows } = useStore(useThread())
  const { deleted, seqs, toDelete } = useStore(visit.selection)
  const { floating, seq } = useStore(visit.selectToHere)
  // Taken from the rows, so the messages come in thread order and a seq without a loaded row is
  // left out.
  const chosen = rows.filter((row) => seqs?.has(row.seq))
  const isBusy = deleted !== undefined
  // Also true during a deletion: it says that no action can be started now.
  const isIdle = isBusy || chosen.length === 0
  // One message with expired media blocks forwarding for the whole choice, while deleting stays
  // possible.
  const forwardDisabled = isIdle || chosen.some((message) => hasExpiredMedia(message))
  const forward = (merge: boolean) => visit.layers.show({ kind: 'forward', messages: chosen, merge })
  // The danger style hangs on the trash icon. For the others undefined drops the attribute, since
  // React would write false out as data-danger="false".
  const button = (icon: IconName, label: string, disabled: boolean, onClick: () => void) => (
    <button
      type="button"
      className={styles.action}
      data-danger={icon === 'trash' || undefined}
      disabled={disabled}
      onClick={onClick}
    >
      <Icon name={icon} size={22} full />
      {label}
    </button>
  )
  return (
    <section aria-label={tr('消息批量操作')} aria-busy={isBusy} className={styles.bar}>
      {seq !== undefined && floating && (
        <p className={styles.floating}>
          {tr('当前可见消息')}
          <SelectToHereButton seq={seq} />
        </p>
      )}
      {isBusy && (
        <p role="status" className={styles.progress}>
          {tr('正在删除')}{' '}
          <span aria-live="off">
            {deleted} / {toDelete}
          </span>
        </p>
      )}
      {button('trash', tr('删除'), isIdle, () => void deleteChosen(visit, confirm))}
      {button('forward', tr('逐条转发'), forwardDisabled, () => forward(false))}
      {button('copy', tr('合并转发'), forwardDisabled, () => forward(true))}
    </section>
  )
}
