import type { CallTaskEntry } from './callTask.ts'
import type { WithdrawOutcome } from './deliveryRecords.ts'

/** What is known of a message that the computer was asked to take back. */
export type HostAnswer = WithdrawOutcome | 'unreachable'

export type WithdrawDecision =
  /** Only something to be said; `isTakenBack` when the task ends with it. */
  | { act: 'tell'; text: string; isTakenBack?: true }
  /** The computer has to be asked first. */
  | { act: 'ask'; entry: CallTaskEntry }
  /** What the user wants is sent to the assistant as a task of its own. */
  | { act: 'deliver'; entry: CallTaskEntry }
  | { act: 'abort'; entry: CallTaskEntry }
  /** It is put into the turn that works on the task. */
  | { act: 'insert'; entry: CallTaskEntry }

interface Situation {
  task: number | undefined
  entry: CallTaskEntry | undefined
  /** The task is a message in the session, which the computer can take back. */
  isDelivered: boolean
  answer?: HostAnswer
  canAbort: boolean
  canInsert: boolean
}

/** What becomes of the wish to take a task back. */
export function callWithdrawDecision(situation: Situation): WithdrawDecision {
  const { task, entry, isDelivered, answer, canAbort, canInsert } = situation
  if (task === undefined) return tell('没说撤回第几件,这通电话里的事都还照常办。')
  if (!entry) return tell(`这通电话里没有 #${task}。`)
  if (entry.key) return tell(`#${task} 是后台送来的结果,不是这通电话里交办的事,没有可撤的。`)
  if (entry.status === 'withdrawn') return tell(`#${task} 已经撤下了,不会做。`)
  if (entry.status !== 'running') return { act: 'deliver', entry }
  if (isDelivered) {
    if (!answer) return { act: 'ask', entry }
    if (answer === 'withdrawn') return { ...tell(`#${task} 还没被读到,已撤下,不会做。`), isTakenBack: true }
    if (answer !== 'unreachable') return { act: 'deliver', entry }
    return tell(`问不到那台电脑,#${task} 撤不撤得下不知道;要停得在聊天里停。`)
  }
  if (canAbort) return { act: 'abort', entry }
  if (canInsert) return { act: 'insert', entry }
  return tell(
    entry.started
      ? `#${task} 已经在办,那台电脑的版本旧,你的话送不进那一轮;要停得在聊天里停。`
      : `#${task} 还排着没开始,但这边撤不下它;要停得在聊天里停。`,
  )
}

const tell = (text: string) => ({ act: 'tell', text }) as const
