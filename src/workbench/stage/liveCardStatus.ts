/*
 * Picks the text and tone that a live card shows. The first case that fits decides: work that has
 * ended, then results, then tasks.
 */
import type { WorkbenchTranslate } from '../texts/workbenchTr.ts'
import type { LiveStageItem } from './liveStageItems.ts'

type Tone = 'finished' | 'done-comment' | 'comment' | 'task' | 'result'

/** What goes on with a card, and why. */
export function liveCardStatus(
  { done, entityType, finishedAt, fromComment }: LiveStageItem,
  tr: WorkbenchTranslate,
): { text: string; tone: Tone } {
  // Compared with undefined, so that an end time of 0 counts as finished too.
  if (finishedAt !== undefined) return { text: tr('刚完成'), tone: 'finished' }
  if (entityType === 'result')
    return fromComment
      ? { text: tr('成果 · 评论区执行中'), tone: 'comment' }
      : { text: tr('成果更新中'), tone: 'result' }
  if (!fromComment) return { text: tr('任务执行中'), tone: 'task' }
  return done
    ? { text: tr('已完成任务 · 评论区唤醒'), tone: 'done-comment' }
    : { text: tr('任务 · 评论区执行中'), tone: 'comment' }
}
