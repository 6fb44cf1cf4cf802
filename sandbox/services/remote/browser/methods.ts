/*
 * Maps the calls of a phone onto the viewed browser of a conversation. Opening needs only the
 * conversation and a request id. The other calls go through within, which reads the params, finds
 * the browser and turns the caller down with a code if its viewer, lease or generation no longer
 * holds; only then does the call's own action run. Refusals are returned, while a malformed id
 * throws.
 */
import { type Call, type Methods, Refusal } from '../../../computer/method.ts'
import { count, oneOf, optional, params, type Reader, ShapeError, text } from '../../../core/shape.ts'
import { browserInput } from './inputs.ts'
import { type ViewedBrowser, viewedBrowsersOf } from './ViewedBrowser.ts'
import { answerVideo, videoSignal } from './videoSignals.ts'

const uuid: Reader<string> = (value, name) => {
  const given = text(value, name)
  if (/^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/.test(given)) return given
  throw new ShapeError(`${name} is no id of a request: ${given}`)
}

const scope = { world: oneOf('workspace', 'code'), sessionId: text }
const named = { ...scope, viewerId: text, leaseId: text, generation: count }

const refusal = (code: string) => ({ ok: false, code })

/** What a phone asks of a browser that it looks at. */
function within<Fields extends Record<string, Reader<unknown>>>(
  fields: Fields,
  act: (
    browser: ViewedBrowser,
    given: { [Name in keyof Fields]: ReturnType<Fields[Name]> },
    call: Call,
  ) => unknown,
) {
  return (call: Call) => {
    const given = params(call, { ...named, ...fields })
    const { world, sessionId, viewerId, leaseId, generation } = given as Record<
      'world' | 'sessionId' | 'viewerId' | 'leaseId',
      string
    > & { generation: number }
    const browser = viewedBrowsersOf(call.computer).get(world, sessionId)
    const lost = browser.lost({ viewerId, leaseId, generation })
    // A code from lost ends the call here, so no action has to check the lease itself.
    return lost ? refusal(lost) : act(browser, given as never, call)
  }
}

/**
 * Never settles, so a call that returns it gets no answer. Nothing is kept in it, which lets all
 * such calls share the one promise.
 */
const unanswered = new Promise<never>(() => {})

/** The browser of a conversation, as its owner sees and uses it from afar. */
export const browserViewerMethods: Methods = {
  'browser.viewer.open': (call) => {
    const { world, sessionId, requestId } = params(call, { ...scope, requestId: uuid })
    return { ok: true, state: viewedBrowsersOf(call.computer).get(world, sessionId).open(requestId) }
  },

  'browser.viewer.frame': within({}, (browser) => ({
    ok: true,
    frame: browser.frame(),
    state: browser.state,
  })),

  'browser.viewer.input': within(
    { frameId: text, seq: count, input: browserInput },
    (browser, { frameId, seq, input }) => {
      const { nextInput } = browser
      // What was ordered holds for a single input, so it is cleared before anything below can
      // return or throw.
      browser.nextInput = undefined
      if (nextInput && nextInput !== 'unanswered') return refusal(nextInput)
      // With 'unanswered' the input is still carried out and its outcome dropped. Any other
      // ordered code has already returned above, before the browser got the input.
      const code = browser.input(frameId, seq, input)
      if (nextInput) return unanswered
      return code ? refusal(code) : { ok: true }
    },
  ),

  'browser.viewer.complete': within({ completionId: uuid }, (browser, { completionId }) =>
    browser.complete(completionId) ? { ok: true, completed: true } : refusal('not_controlling'),
  ),

  'browser.viewer.release': within({}, (browser) => {
    browser.release()
    return { ok: true }
  }),

  'browser.viewer.video': within(
    { video: videoSignal, requestId: optional(uuid) },
    async (browser, { video, requestId }, { sandbox, computer }) => {
      if (!browser.hasVideo) throw new Refusal('This browser has no live picture.')
      // Both sides have to agree: a start without an id throws, and so does a stop or heartbeat
      // that brings one.
      if ((video.action === 'start') !== (requestId !== undefined))
        throw new ShapeError('a request has an id when it starts a video, and only then')
      const reply = await answerVideo(browser, video, (what) =>
        sandbox.faults.note('browser video', what, computer.account.name),
      )
      // Only a heartbeat that was accepted carries the state too; a refused one goes back as it
      // is.
      return video.action === 'heartbeat' && reply.ok ? { ...reply, state: browser.state } : reply
    },
  ),
}
