/*
 * Builds the status lines for a turn that is busy with something other than writing, and the
 * notice that another process holds the conversation. The Chinese sentence is the key for tr, so
 * values are filled in after translation and the key stays the same whatever the numbers are.
 */
import { fillPlaceholders, tr } from '#i18n/locale.ts'
import type { StreamEventOf } from '#shared/transcript/liveRun.ts'

const thousands = (tokens: number) => Math.round(tokens / 1000)

const retryTexts: Record<string, string> = {
  overflow: '上下文超出上限，已自动压缩，正在重试…',
  'image-bytes': '请求体超出上游大小上限，已减少随历史重发的图片，正在重试…',
  degenerate: '模型的思考陷入重复，已中断，正在重试这一轮…',
}

/**
 * Smallest and largest are picked whatever the order, so [4, 2, 3] reads 2–4. With no indices the
 * result is empty, and the sentence closes up around it.
 */
const imageRange = (indices: readonly number[] = []) =>
  indices.length
    ? ` ${fillPlaceholders(tr('第 {a}–{b} 张'), { a: Math.min(...indices), b: Math.max(...indices) })}`
    : ''

/** What the line under a turn says while the computer does something that isn't writing. */
export const phases = {
  compacting: (tokensBefore: number) =>
    tr('正在压缩上下文…') + fillPlaceholders(tr('（约 {n}k tokens）'), { n: thousands(tokensBefore) }),

  compacted: (tokensBefore: number, tokensAfter: number) =>
    fillPlaceholders(tr('♻️ 已压缩较早的上下文（约 {a}k → {b}k tokens），继续。'), {
      a: thousands(tokensBefore),
      b: thousands(tokensAfter),
    }),

  readingImagesOpening: () => tr('正在查看'),

  readingImages: ({ phase, indices, total, error = '' }: StreamEventOf<'image-read-progress'>) =>
    phase === 'reading'
      ? fillPlaceholders(tr('正在查看{range}图片 · 共 {total} 张'), { range: imageRange(indices), total })
      : fillPlaceholders(tr('图片查看未完成:{error}'), { error }),

  // Object.hasOwn keeps a kind such as 'toString' from matching something inherited. The attempt
  // is shown from 2 on, and just with the general text.
  retrying: ({ kind = '', attempt = 1 }: StreamEventOf<'turn-retry'>) =>
    Object.hasOwn(retryTexts, kind)
      ? tr(retryTexts[kind] ?? '')
      : tr('连接不稳定，正在重试…') + (attempt > 1 ? ` (${attempt})` : ''),
}

/** Says which other process on the computer has the conversation now. */
export function otherProcessNotice({ holder, running }: { holder?: string; running?: boolean }) {
  const who = holder === 'cli' ? tr('（命令行）') : holder === 'desktop' ? tr('（桌面端）') : ''
  const line = running
    ? '同一台电脑上另一个 Pemberlo 进程{who}正在跑这个会话的上一轮，结束后自动开始'
    : '同一台电脑上另一个 Pemberlo 进程{who}先排上了这个会话的一轮，它跑完后这一轮自动开始'
  return fillPlaceholders(tr(line), { who })
}
