/*
 * Deletes the chosen messages one at a time, after a confirmation, and reports the outcome. The
 * selection is locked before the first request and shows the progress until the last one is
 * settled. What failed is then compared with the thread's current rows, which decides whether the
 * selection ends or keeps a remainder. After each wait the code checks that the chat and the
 * selection it began with still stand.
 */
import { tr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { counted } from '#shared/text/translate.ts'
import type { useConfirm } from '#ui/layers/useConfirm.ts'
import { hideMessage } from '../../data/send/hideMessage.ts'
import type { ChatVisit } from '../ChatVisit.ts'
import { isSelectable } from '../message/isSelectable.ts'

/**
 * Each distinct seq ends up in either deleted or failed. There can be fewer errors than failures,
 * since messages that were never tried have none.
 */
interface Deletions {
  deleted: readonly number[]
  failed: readonly number[]
  errors: readonly string[]
}

/** Deletes one message after the other, the oldest first. Those after a change of mind count as failed. */
export async function deleteMessagesForMe(
  seqs: readonly number[],
  remove: (seq: number) => Promise<string | undefined>,
  isWanted: () => boolean,
  onProgress: (done: number) => void = () => {},
): Promise<Deletions> {
  // The comparer is needed because a plain sort compares numbers as text. Duplicates go first: 30,
  // 12, 20, 12 becomes 12, 20, 30.
  const all = [...new Set(seqs)].sort((a, b) => a - b)
  const deleted: number[] = []
  const failed: number[] = []
  const errors: string[] = []
  for (const [at, seq] of all.entries()) {
    if (!isWanted()) {
      failed.push(...all.slice(at))
      break
    }
    // A rejection becomes an error text like a refusal, so one failure doesn't break off the loop.
    const error = await remove(seq).catch(errorMessage)
    if (error === undefined) deleted.push(seq)
    else {
      failed.push(seq)
      errors.push(error)
    }
    // Asked again because the selection may have ended during the request, and its progress must
    // not show in the next one. Failures count as done too.
    if (isWanted()) onProgress(at + 1)
  }
  return { deleted, failed, errors }
}

/** Deletes what is chosen, for this account alone. What fails stays chosen. */
export async function deleteChosen(visit: ChatVisit, confirm: ReturnType<typeof useConfirm>) {
  const { messaging, selection, thread, conv } = visit
  // Kept from the start: a later selection has a signal of its own, which wouldn't tell that this
  // one ended.
  const { over } = selection
  const { seqs } = selection.snapshot()
  if (!seqs || selection.isBusy) return
  const chosen = thread.snapshot().rows.filter((row) => isSelectable(row) && seqs.has(row.seq))
  const { length: count } = chosen
  if (!count) return
  const isSure = await confirm({
    title: `${tr('删除这')} ${counted(count, tr('条消息？'))}`,
    message: tr('仅删除自己的记录，不是撤回。对方仍可看到这些消息。'),
    confirmText: `${tr('删除')} ${counted(count, tr('条'))}`,
    danger: true,
  })
  const isWanted = () => visit.isOpen() && !over.aborted
  // The dialog may have stood open for long, so the checks from before it are repeated.
  if (!isSure || !isWanted() || selection.isBusy) return
  selection.beginDeletion(count)
  const bySeq = new Map(chosen.map((message) => [message.seq, message]))
  let hasAnswer = true
  const remove = async (seq: number) => {
    const reply = await hideMessage(messaging, conv, bySeq.get(seq)!, { silent: true })
    hasAnswer = !isUncertain(reply)
    return reply?.error
  }
  const { errors, failed } = await deleteMessagesForMe(
    [...bySeq.keys()],
    remove,
    // Nobody can leave until it is over: without an answer the rest isn't tried.
    () => hasAnswer && isWanted(),
    selection.progress,
  )
  // Comes before the check below, since messages may have been deleted even if the selection is
  // over.
  void messaging.chats.refreshConversations()
  if (!isWanted()) return
  selection.progress(undefined)
  // One whose answer got lost may have gone all the same, from among the others.
  const { rows } = thread.snapshot()
  // A missing row proves a deletion only if an older or equal row is loaded. With rows 5, 6 and 8,
  // a failed 7 counts as deleted, but a failed 3 stays, as it may just not be loaded. With no rows
  // at all, everything failed stays.
  const left = failed.filter(
    (seq) => rows.some((row) => row.seq === seq) || rows.every((row) => row.seq > seq),
  )
  if (!left.length) {
    selection.end()
    return messaging.notice.showImNotice(`${tr('已删除')} ${counted(count, tr('条消息'))}`)
  }
  selection.leave(left)
  // Only the first error is told, however many there were.
  const why = errors[0] ? `：${errors[0]}` : ''
  messaging.notice.showImNotice(
    `${tr('已删除')} ${counted(count - left.length, tr('条，失败'))} ${counted(left.length, tr('条，已保留勾选，请重试'))}${why}`,
  )
}
