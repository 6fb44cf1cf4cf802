import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { type AttentionItem, readAttentionItem } from '#shared/hosts/attentionItems.ts'
import { isRecord } from '#shared/records.ts'
import type { AttentionAdapter } from './AttentionAdapter.ts'
import type { HeldItem, HeldItems } from './HeldItems.ts'

/** How many are cleared at a time. */
const workers = 3

interface Clearing {
  hosts: AttentionAdapter
  items: HeldItems
  isCurrent: () => boolean
  /** One is gone: this is what stands in its place. */
  onCleared: (host: string, copy: AttentionItem) => void
}

/** Clears notices of interrupted requests, and answers how many went and how many didn't. */
export async function clearNotices(notices: readonly HeldItem[], clearing: Clearing) {
  const waiting = [...notices]
  const count = { cleared: 0, failed: 0 }
  const work = async () => {
    for (let next = waiting.shift(); next && clearing.isCurrent(); next = waiting.shift()) {
      const isCleared = await clearOne(next, clearing).catch(() => false)
      count[isCleared ? 'cleared' : 'failed']++
    }
  }
  await Promise.all(Array.from({ length: workers }, work))
  return count
}

async function clearOne({ host, item }: HeldItem, { hosts, items, isCurrent, onCleared }: Clearing) {
  const { id, revision } = item
  items.outdate(host)
  const reply = await hosts.answer(host, { id, revision }).catch(() => undefined)
  const settled: AttentionItem | undefined =
    isRecord(reply) && reply.accepted === true
      ? { ...item, state: 'cancelled', revision: revision + 1, at: Date.now() }
      : settledCopy(id, await hosts.get(host, id))
  if (!settled || !isCurrent()) return false
  const copy = items.take(host, settled)
  items.outdate(host)
  onCleared(host, copy)
  return true
}

/** Another device may have been faster, or the computer's answer got lost. */
function settledCopy(id: string, reply: unknown) {
  const copy = isRecord(reply) ? readAttentionItem(reply.item) : undefined
  return copy?.id === id && ['cancelled', 'resolved'].includes(copy.state) ? copy : undefined
}

interface Counts {
  cleared: number
  failed: number
  /** Their host is offline or has no inbox. */
  unreachable: number
}

/** What came of it, in a sentence or two. */
export function clearSummary({ cleared, failed, unreachable }: Counts) {
  const counted = (text: string, count: number) => (count > 0 ? fillPlaceholders(tr(text), { count }) : '')
  const [first, second] = [
    counted('{count} 条电脑离线或不可用', unreachable),
    counted('{count} 条请求变化或连接失败', failed),
  ].filter((reason) => reason !== '')
  const count = failed + unreachable
  const details =
    first && second ? fillPlaceholders(tr('{first}，{second}'), { first, second }) : (first ?? '')
  const remaining =
    count > 0
      ? fillPlaceholders(tr('{count} 条未清除（{details}），已保留，可稍后重试。'), { count, details })
      : tr('会话记录保留。')
  const done = counted('已清除 {count} 条通知。', cleared)
  // English separates sentences with a space.
  return { text: done.endsWith('.') ? `${done} ${remaining}` : done + remaining, hasFailed: count > 0 }
}
