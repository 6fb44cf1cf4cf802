/*
 * Reads the relay's notifications about group results and tasks, words them, and hands them on one
 * by one. The pump asks for what follows the last stored `seq`, handles each row and stores its
 * number, so a later start goes on from there. Only one pass runs at a time; `running` and `again`
 * turn calls made meanwhile into a further pass.
 */
import type { KeyValueStore } from '#platform/keyValue.ts'
import { isRecord } from '#shared/records.ts'

type Kind = 'approval' | 'reply' | 'mention'

/** Something happened to a result or task of a group; `seq` rises with each. */
export interface ResultNotification {
  seq: number
  kind: string
  conv: string
  origin?: { kind?: string }
}

const texts: Record<'task' | 'result', { title: string } & Record<Kind, string>> = {
  task: {
    title: '工作台',
    approval: '有一项工作台任务等待你审批',
    reply: '你的工作台任务收到回复',
    mention: '你收到一项工作台任务指派',
  },
  result: {
    title: '群成果讨论',
    approval: '有一条成果请求等待你审批',
    reply: '你的成果评论收到回复',
    mention: '有人在成果讨论中提到了你',
  },
}

const isKind = (kind: string): kind is Kind => ['approval', 'reply', 'mention'].includes(kind)

/** To be translated. */
export function resultNotificationText({ kind, origin }: Pick<ResultNotification, 'kind' | 'origin'>) {
  // An origin other than a workbench task, or none, gets the words for results. An unknown kind
  // keeps the title with an empty body.
  const { title, ...bodies } = texts[origin?.kind === 'group-workbench-task' ? 'task' : 'result']
  return { title, body: isKind(kind) ? bodies[kind] : '' }
}

const fullPage = 100

export function readResultPage(reply: unknown): ResultNotification[] {
  const rows = isRecord(reply) && Array.isArray(reply.notifications) ? reply.notifications : []
  // A missing number becomes NaN instead of the row being dropped; the pump then refuses it and
  // doesn't pass over it silently.
  return rows.filter(isRecord).map(({ seq, kind, conv, origin }) => ({
    seq: typeof seq === 'number' ? seq : Number.NaN,
    kind: String(kind),
    conv: String(conv),
    ...(isRecord(origin) && typeof origin.kind === 'string' && { origin: { kind: origin.kind } }),
  }))
}

/**
 * Shows each notification once, in its order, and remembers how far it came across starts. Calls during a pass
 * lead to one more; a failure ends the pass.
 */
export function resultNotificationPump(
  storage: KeyValueStore,
  accountKey: string,
  fetchPage: (since: number) => Promise<readonly ResultNotification[]>,
  handle: (notification: ResultNotification) => unknown,
  isCurrent: () => boolean,
) {
  const key = `im-result-notifications:${accountKey}`
  let running = false
  let again = false

  async function pass() {
    let last = Number(storage.get(key)) || 0
    const page = await fetchPage(last)
    for (const notification of page) {
      if (!isCurrent()) return
      const { seq } = notification
      // Numbers must rise within a page too: after 5, a page of 6, 8, 7 handles 6 and 8, then
      // throws at 7 with 8 stored.
      if (!Number.isSafeInteger(seq) || seq <= last) throw new Error('Invalid result notification sequence')
      await handle(notification)
      // Stored only after the handling succeeded, so a notification whose handling failed is
      // fetched again by the next call.
      last = seq
      storage.set(key, String(seq))
    }
    // A full page may have left more behind, so another pass follows.
    if (page.length === fullPage) again = true
  }

  return async () => {
    if (!isCurrent()) return
    again = running
    if (running) return
    running = true
    try {
      do {
        // Cleared before the pass, not after it, or a call that comes during the pass would be
        // lost.
        again = false
        await pass()
      } while (again && isCurrent())
    } finally {
      running = false
    }
  }
}
