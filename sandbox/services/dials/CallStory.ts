import type { Clock } from '../../core/clock.ts'
import type { PhoneCall } from './PhoneCall.ts'

/** What a callee does who is left alone, beat by beat. */
const script: readonly ((call: PhoneCall) => void)[] = [
  () => {},
  (call) => call.pickUp(),
  (call) => call.hear('你好，请说。'),
  (call) => call.speak(`是这样的：${call.dial.task}。您看行吗？`),
  (call) => call.hear('行，没问题。'),
  (call) => call.ask('要不要开发票？抬头写什么？'),
  (call) => call.speak('好的，那就这么定了，谢谢您，再见。'),
  (call) => call.hear('好，再见。'),
  (call) => call.end('answered', 'ai'),
]

/** Lets a call take its course: the phone AI always does its part, the callee only while awake. */
export class CallStory {
  #next = 0

  constructor(
    private readonly call: PhoneCall,
    private readonly clock: Clock,
  ) {}

  beat(isCalleeAwake: boolean) {
    const { call } = this
    const { hangup, pendingQuestion: question, turns } = call.dial
    call.ring()
    if (hangup) return call.end(call.isTalking ? 'answered' : 'no_answer', 'user')
    const added = turns.find(({ role, delivered }) => role === 'owner' && !delivered)
    if (added) return call.speak(`对了，${added.content}。`)
    if (question && this.clock.now() < question.expiresAt) return
    if (question) return call.giveUpQuestion()
    if (isCalleeAwake) script[this.#next++]?.(call)
  }
}
