/*
 * Plays three requests about outbound phone calls: passing on a line, answering a pending question
 * and calling off a scheduled call. One generic player takes an action, which brings its own test
 * for a suitable call, its effect and its two messages. The calls are searched within the tool's
 * result callback, so the choice rests on their state at that time. Finding none is an ordinary
 * outcome, reported with ok false.
 */
import type { PhoneCall } from '../../services/dials/PhoneCall.ts'
import { type PhoneService, phoneServiceOf } from '../../services/dials/PhoneService.ts'
import type { Turn } from '../turn.ts'
import type { Demo } from './demo.ts'

interface Action {
  name: 'say' | 'answer' | 'cancel'
  fits: (call: PhoneCall) => boolean
  act: (call: PhoneCall, words: string, service: PhoneService) => void
  done: string
  refused: string
}

const say: Action = {
  name: 'say',
  fits: ({ isTalking }) => isTalking,
  act: (call, words) => call.addLine(words, 'assistant'),
  done: '已转给电话里的 AI',
  refused: '电话还没接通,接通后才能插话',
}
const answer: Action = {
  name: 'answer',
  fits: ({ dial }) => dial.pendingQuestion !== undefined,
  act: (call, words) => call.answer(words, 'assistant'),
  done: '已转给电话里的 AI',
  refused: '这通电话里没有这个问题',
}
const cancel: Action = {
  name: 'cancel',
  fits: ({ dial }) => dial.status === 'scheduled',
  act: (call, _, service) => service.cancel(call),
  done: '已取消',
  refused: '没有这通电话',
}

/** Does something about the newest call that allows it; the words follow a colon. */
const play = (action: Action) => async (turn: Turn, text: string) => {
  const { name, fits, act, done, refused } = action
  // The lazy match ends at the first colon, half or full width, so "tell them: come at 10:30"
  // leaves "come at 10:30". Text without a colon stays whole.
  const words = text.replace(/^.*?[:：]\s*/, '')
  await turn.use({
    name: `outbound_call_${name}`,
    input: name === 'cancel' ? {} : { [name === 'say' ? 'text' : 'answer']: words },
    result: async () => {
      const service = phoneServiceOf(turn.assistant.computer.account)
      const call = service.calls.find(fits)
      // The message below depends on whether a call was found, not on what the action returns.
      if (call) act(call, words, service)
      const message = call ? done : refused
      const given = { text: name === 'cancel' ? '' : words, dialId: call?.dial.id ?? '' }
      return {
        content: message,
        details: { kind: 'outbound-call-action', action: name, ...given, ok: call !== undefined, message },
      }
    },
  })
}

export const phoneActionDemos: readonly Demo[] = [
  {
    words: /^(转告|tell them)[:：]/i,
    zh: ['转告：停车方便', '给正在打的电话带句话'],
    en: ['tell them: easy parking', 'a line for the running call'],
    play: play(say),
  },
  {
    words: /^(答复|answer them)[:：]/i,
    zh: ['答复：白色', '回答电话里的问题'],
    en: ['answer them: white', "an answer to the callee's question"],
    play: play(answer),
  },
  {
    words: /^(取消电话|call off)/i,
    zh: ['取消电话', '不打约好的电话'],
    en: ['call off', 'no call at the given time'],
    play: play(cancel),
  },
]
