/*
 * Turns the state of a pending post into one line of text: failure first, then posting, and
 * otherwise the progress of its picks.
 */
import type { Translate } from '#shared/text/translate.ts'
import type { PendingMoment } from '../queue/PostQueue.ts'

/** How far a post on its way has come. */
export function pendingMomentLabel({ error, picks, status }: PendingMoment, tr: Translate) {
  if (status === 'failed') return [tr('发送失败'), error, tr('点击编辑重发')].filter(Boolean).join(' · ')
  if (status === 'posting') return tr('发布中…')
  // With 3 picks of which 2 have a fileId, the label ends in 2/3.
  const sent = picks.filter(({ fileId }) => fileId).length
  return picks.length > 0 ? `${tr('发送中')} · ${sent}/${picks.length}` : tr('发送中…')
}
