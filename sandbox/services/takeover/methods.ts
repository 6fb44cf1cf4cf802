/*
 * Answers the calls by which somebody takes over a browser that the assistant is waiting on. A
 * claim hands out a lease id, and the other methods go through opened, which finds the takeover,
 * checks the lease and renews it. Refusals that a caller has to handle are returned with a code,
 * while input of the wrong shape or order throws. Completing also answers the assistant's
 * question; releasing only gives the lease back.
 */
import { assistantOf } from '../../assistant/assistantOf.ts'
import { type Call, type Methods, world } from '../../computer/method.ts'
import { count, number, object, oneOf, optional, params, record, ShapeError, text } from '../../core/shape.ts'
import { answerVideo, videoSignal } from '../remote/browser/videoSignals.ts'
import { takeoversOf } from './state.ts'

const refusal = (code: string, more: object = {}) => ({
  ok: false,
  code,
  message: `The browser answered ${code}.`,
  ...more,
})

const editKeys = [
  'Enter',
  'Tab',
  'Escape',
  'Backspace',
  'Delete',
  'ArrowLeft',
  'ArrowRight',
  'ArrowUp',
  'ArrowDown',
] as const

/**
 * Input arrives as a bare record and is read by one of these only once its sequence number and
 * frame have been accepted.
 */
const inputs = {
  direct: object({
    type: oneOf('direct'),
    interactionId: text,
    pointer: oneOf('touch', 'mouse'),
    phase: oneOf('start', 'move', 'end', 'cancel'),
    x: number,
    y: number,
  }),
  edit: object({
    type: oneOf('edit'),
    targetId: text,
    action: oneOf('insert', 'key'),
    text: optional(text),
    key: optional(oneOf(...editKeys)),
  }),
  wheel: object({ type: oneOf('wheel'), x: number, y: number, deltaX: number, deltaY: number }),
}

/**
 * Callers tell success from refusal by the lease key. Looking up the lease also counts as a sign
 * of life and puts off its expiry.
 */
function opened({ computer }: Call, id: string, leaseId: string) {
  const open = takeoversOf(computer).get(id)
  if (!open) return refusal('request_closed')
  const lease = open.takeover.use(leaseId)
  return typeof lease === 'string' ? refusal(lease) : { ...open, lease }
}

const named = { id: text, leaseId: text, world }

/** A browser on the computer in which somebody helps the assistant along. */
export const takeoverMethods: Methods = {
  'browser.takeover.claim': (call) => {
    const open = takeoversOf(call.computer).get(params(call, { id: text, world }).id)
    if (!open) return refusal('request_closed')
    // Nothing comes back while another lease is still alive; an expired one gives way.
    const leaseId = open.takeover.claim()
    return leaseId ? { ok: true, leaseId } : refusal('already_claimed')
  },

  'browser.takeover.frame': (call) => {
    const { id, leaseId } = params(call, named)
    const open = opened(call, id, leaseId)
    if (!('lease' in open)) return open
    const { takeover } = open
    // Each frame gets a new id, which the lease remembers so that later input can refer to it.
    return takeover.refusal ? refusal(takeover.refusal) : { ok: true, frame: takeover.frame() }
  },

  'browser.takeover.video': (call) => {
    const { id, leaseId, video } = params(call, { ...named, video: videoSignal })
    const open = opened(call, id, leaseId)
    if (!('lease' in open)) return open
    const { faults } = call.sandbox
    return answerVideo(open.takeover, video, (what) =>
      faults.note('browser video', what, call.computer.account.name),
    )
  },

  'browser.takeover.input': (call) => {
    const { id, leaseId, frameId, seq, input } = params(call, {
      ...named,
      frameId: text,
      seq: count,
      input: record,
    })
    const open = opened(call, id, leaseId)
    if (!('lease' in open)) return open
    const { lease, takeover } = open
    // A lease starts at 0, so its first input is number 1. A repeat or a gap throws and leaves the
    // count where it was.
    if (seq !== lease.seq + 1) throw new ShapeError(`input ${lease.seq + 1} comes next, not ${seq}`)
    // The number is used up even if the input is refused below: after a stale frame at 5, the next
    // input is 6. The refusals carry seq to tell which one they mean.
    lease.seq = seq
    // The lease keeps only its latest frame ids, so input on an older picture is refused.
    if (!lease.frames.includes(frameId)) return refusal('stale_frame', { seq })
    if (takeover.blocked) return refusal(takeover.blocked, { seq, notDispatched: true, leaseRetained: true })
    const { page } = takeover
    if (input.type === 'direct') {
      const { interactionId, phase, x, y } = inputs.direct(input, 'input')
      page.point(interactionId, phase, x, y)
    } else if (input.type === 'wheel') {
      // Only the vertical part moves the page, though the reader asks for both.
      page.scroll(inputs.wheel(input, 'input').deltaY)
    } else {
      // Whatever is neither direct nor wheel ends up here, so an unknown type fails in this
      // reader.
      const { targetId, action, text: typed, key } = inputs.edit(input, 'input')
      // The edit names the field it is meant for. If the focus has moved since, nothing is typed,
      // so the text can't land in another field.
      if (page.focused !== targetId) return refusal('focus_changed', { seq })
      // An empty text counts as missing and ends in the throw. Keys that the page doesn't react
      // to, such as Escape, still count as applied.
      if (action === 'key' && key) page.key(key)
      else if (action === 'insert' && typed) page.insert(typed)
      else throw new ShapeError(`an edit to ${action} has to say what`)
    }
    return { ok: true, applied: true }
  },

  'browser.takeover.complete': (call) => {
    const { id, leaseId } = params(call, named)
    const open = opened(call, id, leaseId)
    if (!('lease' in open)) return open
    // The takeover and the id of the ask are already in hand, so the answer can go out after the
    // lease is gone.
    open.takeover.release()
    const completed = assistantOf(call.computer).asks.answer(open.ask, 'question', { selected: ['handled'] })
    return { ok: true, completed }
  },

  'browser.takeover.release': (call) => {
    const { id, leaseId } = params(call, named)
    const open = opened(call, id, leaseId)
    if (!('lease' in open)) return open
    // The question stays unanswered, so the browser can be claimed again.
    open.takeover.release()
    return { ok: true }
  },
}
