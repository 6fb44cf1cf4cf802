import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { count, flag, listOf, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import type { Interpretation } from './Interpretation.ts'
import { interpretationsOf, usualInterpretation } from './state.ts'

/** Whoever is being interpreted. */
function liveSession(world: World, name?: string) {
  const session = interpretationsOf(accountOf(world, name)).sessions.findLast(({ isOver }) => !isOver)
  if (!session) throw new ShapeError('nobody is being interpreted')
  return session
}

const pairs = listOf(object({ source: text, target: text }))

export const interpretationOrders: Orders = {
  /** What the service offers from now on, and how it works; what isn't named is as usual again. */
  interpretationService: order(
    object({
      ...whose,
      pairs: optional(pairs),
      captionPairs: optional(pairs),
      voices: optional(listOf(text)),
      creditsPerMinute: optional(count),
      playsAlong: optional(flag),
      isDeaf: optional(flag),
      isMute: optional(flag),
      refusal: optional(text),
    }),
    ({ account, ...service }, world) => {
      Object.assign(interpretationsOf(accountOf(world, account)).service, usualInterpretation, service)
    },
    {
      'Interpreter: out of order': { refusal: '服务维护中，请稍后再试' },
      'Interpreter: as usual': {},
    },
  ),

  /** The service understands a sentence, whatever the microphone hears. */
  interpretationHears: order(
    object({ ...whose, text, translation: text }),
    ({ account, ...sentence }, world) => liveSession(world, account).understand(sentence),
  ),

  /** The session ends from the other side: with a bill, without one, with a failure, or because the line breaks. */
  interpretationEnds: order(
    object({
      ...whose,
      how: oneOf('ended', 'cancelled', 'usage_unconfirmed', 'error', 'cut'),
      code: optional(text),
      message: optional(text),
      credits: optional(count),
    }),
    ({ account, how, code = 'provider_error', ...error }, world) => {
      const session = liveSession(world, account)
      if (how === 'cut') session.line.cut()
      else if (how === 'error') session.fail({ code, ...error })
      else session.end(how)
    },
    { 'End the interpretation': { how: 'ended' }, 'Break the interpretation off': { how: 'cut' } },
  ),

  /** What the service knows of an account's sessions, the newest last. */
  interpretations: order(object(whose), ({ account }, world) =>
    interpretationsOf(accountOf(world, account)).sessions.map(told),
  ),
}

const told = ({
  setup,
  microphone,
  isListening,
  isOver,
  understood,
  said,
  spokenMs,
  credits,
}: Interpretation) => ({
  ...setup,
  microphone,
  isListening,
  isOver,
  understood,
  said,
  spokenMs,
  credits,
})
