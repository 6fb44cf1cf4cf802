import { isBlank } from '../text/whitespace.ts'

const header =
  /^\[上一轮运行期间共排队了 (\d+) 条消息 —— 按顺序逐条处理,一条都不要漏,全部处理完再统一收尾。\]\n\n/

/** Messages that waited for a run to end and were then delivered together. */
export function parseQueuedBatch(text: string): { count: number; items: string[] } | undefined {
  const match = header.exec(text)
  if (!match) return undefined
  const items = text
    .slice(match[0].length)
    .split(/\n\n(?=\d+\. )/)
    .map((item) => item.replace(/^\d+\. /, ''))
  return items.some(isBlank) ? undefined : { count: Number(match[1]), items }
}
