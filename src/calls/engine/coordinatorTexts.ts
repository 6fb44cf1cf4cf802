import type { CallTaskEntry, CallTaskOutcome } from './callTask.ts'

/** The task's number and, where it has one, its summary. */
const named = ({ task, summary }: CallTaskEntry) => `#${task}${summary && `「${summary}」`}`

export const withdrawnText = (entry: CallTaskEntry) => `${named(entry)}还没被读到,已撤下,不会做。`

export const coveredText = (entry: CallTaskEntry, by: number, outcome: CallTaskOutcome) =>
  outcome === 'done'
    ? `${named(entry)}并进 #${by} 一起办完了,结果就是 #${by} 那条。`
    : `${named(entry)}并进 #${by},和 #${by} 一起没办成。`

export const ranAfterWithdrawText = (entry: CallTaskEntry, outcome: CallTaskOutcome, answer: string) =>
  `${named(entry)}撤下时那台电脑已经开始办了${outcome === 'done' ? ',还是办完了:' : ',没办成:'}${answer}`

export const unconfirmedText = '那台电脑没有确认收到这句,这次没拿到结果'

/** The computer may go on without the phone: whoever hears of a failure would ask for the same again. */
export const unansweredText = '没等到那台电脑的回话,这件事可能还在办;办没办成,看对话里的结果'

export const followUpInsertedText = (task: number) => `这句已送到正在办的 #${task} 那一轮,它下一步会看到。`

export const wishInsertedText = (task: number, isInserted: boolean) =>
  isInserted
    ? `#${task} 已经在办,你的话已插进那一轮,它下一步会看到;它的回话出来会念。`
    : `#${task} 已经在办,你的话没能送进那一轮;要停得在聊天里停。`

export const abortedText = (task: number) => `#${task} 还没开始,已撤下,不会做。`

export const emptyWishText = ({ task, status }: CallTaskEntry) =>
  `没说要对 #${task} 说什么,这句没送过去${status === 'running' ? `;#${task} 照常在办` : ''}。`
