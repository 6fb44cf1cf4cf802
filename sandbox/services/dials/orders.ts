/*
 * Lets a test or a person at the controls play the callee, and place calls without an assistant.
 * Most orders pick a call through callOf and act on it directly; the loop in PhoneService sees the
 * change at its next step. With areCalleesAwake switched off, the story's beats are told so, and
 * these orders can decide what happens.
 */
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { count, flag, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import type { PhoneCall } from './PhoneCall.ts'
import { phoneServiceOf } from './PhoneService.ts'

/** The newest call, or that to the one who is named. */
const which = { ...whose, callee: optional(text) }

/**
 * Takes the first match in a list that runs from newest to oldest. Unless the caller passes
 * another test, the call must be on, so an order for a call that is over or still scheduled fails
 * with a ShapeError.
 */
function callOf(
  world: World,
  { account, callee }: { account?: string; callee?: string },
  fits: (call: PhoneCall) => boolean = ({ isOn }) => isOn,
) {
  const { calls } = phoneServiceOf(accountOf(world, account))
  const call = calls.find((call) => fits(call) && (!callee || call.dial.calleeName === callee))
  if (!call) throw new ShapeError('there is no such call')
  return call
}

/** The other end of the line. */
export const dialOrders: Orders = {
  /** A computer has somebody called, without a word in any conversation. */
  placeCall: order(object({ ...which, inMs: optional(count) }), ({ account, callee, inMs }, world) => {
    const { computers } = accountOf(world, account)
    const call = phoneServiceOf(accountOf(world, account)).place({
      brief: {
        calleeName: callee ?? '海棠花店',
        number: '057187654321',
        opening: '想订花。',
        task: '订两束花',
      },
      origin: { hostId: computers[0]!.device, sessionId: 'workspace-main', world: 'workspace' },
      // No conversation asked for this call, so its questions and result are dropped.
      report: () => {},
      ...(inMs !== undefined && { scheduledAt: world.clock.now() + inMs }),
    })
    return { id: call.dial.id }
  }),

  /** Whether callees do anything by themselves. */
  callees: order(object({ ...whose, awake: flag }), ({ account, awake }, world) => {
    // Takes effect at the next beat of calls already running, since #play reads the flag each
    // time.
    phoneServiceOf(accountOf(world, account)).areCalleesAwake = awake
  }),

  pickUp: order(object(which), (given, world) => callOf(world, given).pickUp(), {
    'The callee picks up': {},
  }),

  calleeAsks: order(
    object({ ...which, question: optional(text) }),
    ({ question = '花要什么颜色？白色的今天刚到。', ...given }, world) => callOf(world, given).ask(question),
    { 'The callee asks something': {} },
  ),

  calleeHangsUp: order(object(which), (given, world) => callOf(world, given).end('answered', 'callee'), {
    'The callee hangs up': {},
  }),

  /** Nobody gets to talk to them. */
  missCall: order(
    object({
      ...which,
      outcome: oneOf('no_answer', 'busy', 'rejected', 'powered_off', 'voicemail', 'failed'),
    }),
    ({ outcome, ...given }, world) => callOf(world, given).end(outcome),
    {
      'Nobody answers the phone': { outcome: 'no_answer' },
      'The callee is engaged': { outcome: 'busy' },
      'The callee refuses the call': { outcome: 'rejected' },
    },
  ),

  /** What was planned for later is due. */
  callNow: order(object(which), (given, world) => {
    callOf(world, given, ({ dial }) => dial.status === 'scheduled').dial.scheduledAt = world.clock.now()
  }),

  /** The relay knows nothing of it any more. */
  forgetDial: order(
    object(which),
    ({ account, ...given }, world) =>
      phoneServiceOf(accountOf(world, account)).forget(
        callOf(world, { ...given, ...(account && { account }) }, () => true),
      ),
    { 'Forget the dial': {} },
  ),
}
