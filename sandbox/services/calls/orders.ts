import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import {
  anyText,
  count,
  flag,
  listOf,
  object,
  oneOf,
  optional,
  type Reader,
  record,
  ShapeError,
  text,
} from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { codec } from './phoneMessages.ts'
import type { ServiceMessage, SpeechCall } from './SpeechCall.ts'
import { callsOf, usualService } from './state.ts'

/** The call that somebody is having. */
function liveCall(world: World, name?: string) {
  const call = callsOf(accountOf(world, name)).calls.findLast(({ isOver }) => !isOver)
  if (!call) throw new ShapeError('nobody is on the phone')
  return call
}

const message: Reader<ServiceMessage> = (value, name) => {
  const fields = record(value, name)
  return { ...fields, t: text(fields.t, `${name}.t`) }
}

export const callOrders: Orders = {
  /** How the speech service takes calls from now on; what isn't named is as usual again. */
  callService: order(
    object({
      ...whose,
      features: optional(listOf(text)),
      greeting: optional(anyText),
      playsAlong: optional(flag),
      lines: optional(listOf(text)),
      sound: optional(oneOf('s16', 'f32')),
      isSilent: optional(flag),
      video: optional(oneOf('taken', 'refused', 'silent')),
      codec: optional(codec),
      refusal: optional(text),
    }),
    ({ account, ...service }, world) => {
      Object.assign(callsOf(accountOf(world, account)).service, usualService, service)
    },
    { 'Calls: an old speech service': { features: [] }, 'Calls: the usual speech service': {} },
  ),

  /** The user says something. What comes of it is found out from the words, unless it is given. */
  callHears: order(
    object({
      ...whose,
      text,
      revised: optional(text),
      wish: optional(
        object({
          say: optional(text),
          ask: optional(anyText),
          withdraw: optional(anyText),
          task: optional(count),
          hangUp: optional(flag),
        }),
      ),
    }),
    ({ account, ...heard }, world) => {
      void liveCall(world, account).hear(heard)
    },
    {
      'Say in the call: a request': { text: '帮我看看这周的周报写到哪儿了' },
      'Say in the call: take it back': { text: '算了，不用看了' },
      'Say in the call: goodbye': { text: '再见' },
    },
  ),

  /** The service says something by itself. */
  callSpeaks: order(object({ ...whose, text, task: optional(count) }), ({ account, ...words }, world) =>
    liveCall(world, account).mouth.say(words),
  ),

  /** Any message to the phone, also one that the service would never send. */
  callSends: order(object({ ...whose, message }), ({ account, message }, world) =>
    liveCall(world, account).send(message),
  ),

  /** A tool call as the speech model writes it, with arguments that may be no JSON. */
  callUsesTool: order(
    object({ ...whose, name: text, arguments: anyText }),
    ({ account, name, arguments: given }, world) => ({
      callId: liveCall(world, account).callTool(name, given),
    }),
  ),

  /** The user talks over the service. */
  callInterrupts: order(
    object({ ...whose, playbackOnly: optional(flag) }),
    ({ account, playbackOnly }, world) => liveCall(world, account).barge(playbackOnly),
    { 'Interrupt the call': {} },
  ),

  /** The call ends from the other side: with a word, because the line breaks, or in silence on an open line. */
  callEnds: order(
    object({ ...whose, how: oneOf('ended', 'closed', 'cut', 'silent') }),
    ({ account, how }, world) => {
      const call = liveCall(world, account)
      if (how === 'silent') call.end()
      else if (how === 'cut') callsOf(call.account).cuts.get(call)?.()
      else call.hangUp(how)
    },
    { 'End the call': { how: 'ended' }, 'Break the call off': { how: 'cut' } },
  ),

  /** What the speech service knows of an account's calls, the newest last. */
  calls: order(object(whose), ({ account }, world) => callsOf(accountOf(world, account)).calls.map(told)),
}

const told = ({ setup, isReady, isOver, ear, eye, mouth, heard, tasks, diagnostics }: SpeechCall) => ({
  ...setup,
  isReady,
  isOver,
  microphone: ear.measured,
  ...(setup.video && { camera: eye.measured }),
  heard,
  said: mouth.said,
  tools: tasks.calls,
  ledger: tasks.ledger,
  announced: tasks.announced,
  diagnostics,
})
