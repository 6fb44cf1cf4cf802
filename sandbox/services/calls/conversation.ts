import type { TaskBook } from './TaskBook.ts'

/** What the speech model makes of something that the user said. */
export interface Wish {
  say?: string | undefined
  /** A question for the user's assistant. */
  ask?: string | undefined
  /** What to tell the assistant when a request is taken back. */
  withdraw?: string | undefined
  /** The task that it is about. */
  task?: number | undefined
  hangUp?: boolean | undefined
}

const pleasantries: readonly [RegExp, string][] = [
  [/^(喂|你好|您好|嗨|hello|hi)[^\p{L}]*$|听得见吗/iu, '听得很清楚，你说。'],
  [/谢谢|辛苦|thank/i, '不客气，还有别的吗？'],
  [/^(好|嗯|行|对|ok)[的啊吧，。！]*$/i, '好。'],
]

/** A speech model of very little brain: chats, hangs up, takes requests back, tells how far they are, and asks. */
export function answerTo(text: string, tasks: TaskBook): Wish {
  if (/再见|拜拜|挂了|\bbye\b/i.test(text)) return { say: '好，再见。', hangUp: true }
  const task = Number(/#(\d+)|第(\d+)件/.exec(text)?.slice(1).find(Boolean)) || undefined
  if (/撤回|撤掉|不用(查|做|办|看)了|算了|never ?mind/i.test(text))
    return { withdraw: text, task: task ?? tasks.open?.task }
  if (/怎么样了|办到哪|办好了(吗|没)|how far/i.test(text)) return { say: progressOf(tasks) }
  const reply = pleasantries.find(([pattern]) => pattern.test(text))?.[1]
  return reply ? { say: reply } : { say: '好，我去看一下。', ask: text, task }
}

function progressOf({ ledger }: TaskBook) {
  const running = ledger.filter(({ status }) => status === 'running')
  if (running.length === 0) return '手上没有在办的事。'
  return running.map(({ task, summary, step }) => `${task} 号，${summary}，${step ?? '还在办'}。`).join('')
}
