/*
 * Checks how a dial record and the details stored by a tool become what a call's card shows. The
 * first group tests the judgement of a bare record; the second runs the whole card model, with
 * tool stage, live record and raw input mixed in different ways. Fixtures pass through the same
 * normalizing functions that the rest of the program uses, so a change in those can break these
 * tests too.
 */
import { describe, expect, test } from 'vitest'
import { normalizeDial, type OutboundDial } from '#shared/calls/dial.ts'
import { asOutboundCallDetails } from '#shared/calls/outboundCallDetails.ts'
import { callCardTexts as texts } from '../dialTexts.ts'
import { dialCardState } from './dialCardState.ts'
import { type CallCardArgs, outboundCallCardModel } from './outboundCallCardModel.ts'

/**
 * A fresh dial without a callId. Cases spread their own fields over it, so a change here reaches
 * nearly every test below.
 */
const raw = { id: 'd1', to: '057187654321', status: 'dialing', createdAt: 1000, turns: [] }
const dial = (fields: object = {}) => normalizeDial({ ...raw, ...fields }) as OutboundDial

describe('how a call stands', () => {
  // Both fields matter: the "just over" case has the ended status without final and is expected to
  // be still confirming.
  const over = { status: 'ended', final: true }
  // Columns are the name, fields laid over the raw dial, tone, state and the granted rights. An
  // empty last column means that nothing can be done.
  test.each([
    ['planned', { status: 'scheduled' }, 'neutral', texts.scheduled, 'canCancel'],
    ['still looking for the phone', {}, 'running', texts.dialing, ''],
    ['ringing', { callId: 'c' }, 'running', texts.dialing, 'canHangup'],
    ['talking', { status: 'in_call' }, 'running', texts.inCall, 'canHangup canSay'],
    ['just over', { status: 'ended', outcome: 'answered' }, 'running', texts.confirming, ''],
    ['called off', { status: 'cancelled' }, 'neutral', texts.cancelled, ''],
    ['done', { ...over, outcome: 'answered' }, 'ok', texts.answered, ''],
    [
      'done, by a guess',
      { ...over, outcome: 'answered', outcomeSource: 'inferred' },
      'warn',
      texts.answered,
      '',
    ],
    ['nobody there', { ...over, outcome: 'no_answer' }, 'neutral', texts.noAnswerConfirmed, ''],
    ['unclear', { ...over, outcome: 'unknown' }, 'warn', texts.unconfirmed, ''],
    ['failed', { status: 'failed', final: true }, 'error', texts.failed, ''],
  ])('%s', (_, fields, tone, state, can) => {
    const view = dialCardState(dial(fields))
    expect([view.tone, view.state]).toEqual([tone, state])
    // The rights are joined in the order of this list, so a row must write "canHangup canSay" and
    // not the reverse.
    const rights = (['canCancel', 'canHangup', 'canSay'] as const).filter((right) => view[right])
    expect(rights.join(' ')).toBe(can)
  })

  test('a failure gives its reason: the detail, else the error', () => {
    // The spaces around the error check that it is trimmed before it becomes the note.
    const failed = { status: 'failed', final: true, error: ' 线路忙 ' }
    expect(dialCardState(dial(failed)).note).toBe('线路忙')
    expect(dialCardState(dial({ ...failed, outcomeDetail: '空号' })).note).toBe('空号')
  })
})

const brief = { calleeName: '海棠花店', number: '057187654321', opening: '想订花。', task: '订两束花' }
/**
 * Builds the card as the tool would: kind and brief are filled in first, so a case can override
 * them. With undefined details nothing is read and hasResult is false, unless the second argument
 * sets it.
 */
const cardOf = (
  details: object | undefined,
  more: Partial<Parameters<typeof outboundCallCardModel>[0]> = {},
) => {
  const read = asOutboundCallDetails(details && { kind: 'outbound-call', brief, ...details })
  const args: CallCardArgs = { running: false, hasResult: read !== undefined, ...(read && { details: read }) }
  return outboundCallCardModel({ ...args, ...more })
}

describe('the card of a tool call', () => {
  // Deliberately lacks final. A finished stage is expected to show the outcome anyway, whereas a
  // case in the dialing stage adds final itself.
  const ended = { ...raw, status: 'ended' }
  // This live record is further along than the stored one, which is how the cases tell that the
  // live state wins.
  const live = { live: dial({ status: 'in_call', callId: 'c' }) }
  const lost = { liveIssue: 'missing' as const }
  // Columns are the name, stored details, extra arguments, tone, state and note. Neighbouring rows
  // often differ in one input: an unknown stage stays a warning while the live dial has no callId,
  // but turns to running once the live record says they talk. Losing the record keeps the running
  // tone and changes just the note. The stage "toString" is also the name of an inherited object
  // method, so a careless table lookup would find something for it.
  test.each([
    [
      'not sent',
      { stage: 'not-sent', errorMessage: '号码不对' },
      {},
      'neutral',
      texts.notDialled,
      '号码不对',
    ],
    ['refused by the user', { stage: 'declined' }, {}, 'neutral', texts.declined, undefined],
    [
      'refused with a word',
      { stage: 'declined', errorMessage: '改天' },
      {},
      'neutral',
      texts.notDialled,
      '改天',
    ],
    [
      'refused by the relay',
      { stage: 'refused', dial: { ...raw, error: '余额不足' } },
      {},
      'error',
      texts.notDialled,
      '余额不足',
    ],
    ['nobody knows', { stage: 'unknown' }, {}, 'warn', texts.unknown, undefined],
    [
      'nobody knows whether it rings',
      { stage: 'unknown', dial: raw },
      { live: dial() },
      'warn',
      texts.unknown,
      undefined,
    ],
    ['nobody knew, but they talk', { stage: 'unknown', dial: raw }, live, 'running', texts.inCall, undefined],
    ['placed', { stage: 'dialing' }, {}, 'running', texts.running, undefined],
    [
      'placed, not read yet',
      { stage: 'dialing', dial: raw },
      {},
      'running',
      texts.running,
      texts.resultArrives,
    ],
    [
      'placed and followed',
      { stage: 'dialing', dial: raw },
      live,
      'running',
      texts.inCall,
      texts.resultArrives,
    ],
    ['placed and lost', { stage: 'dialing', dial: raw }, lost, 'running', texts.running, texts.readMissing],
    [
      'placed and over',
      { stage: 'dialing', dial: { ...ended, outcome: 'busy', final: true } },
      {},
      'neutral',
      texts.busy,
      undefined,
    ],
    [
      'no longer watched',
      { stage: 'watch-stopped', dial: raw },
      {},
      'warn',
      texts.watchStopped,
      texts.maybeOngoing,
    ],
    [
      'watched to its end',
      { stage: 'finished', dial: { ...ended, outcome: 'answered' } },
      {},
      'ok',
      texts.answered,
      undefined,
    ],
    [
      'watched, nobody answered',
      { stage: 'finished', dial: { ...ended, outcome: 'no_answer' } },
      {},
      'neutral',
      texts.noAnswer,
      undefined,
    ],
    ['watched, nothing known', { stage: 'finished' }, {}, 'neutral', texts.ended, undefined],
    ['a stage from the future', { stage: 'toString' }, {}, 'neutral', texts.noResult, undefined],
    ['no details', undefined, { hasResult: true }, 'neutral', texts.noResult, undefined],
    [
      'no details, failed',
      undefined,
      { hasResult: true, isError: true },
      'error',
      texts.notDialled,
      undefined,
    ],
    ['waits for the user', undefined, { running: true }, 'running', texts.awaitingConfirm, undefined],
    ['has begun', undefined, { running: true, output: ' \n拨号\n' }, 'running', texts.running, undefined],
  ])('%s', (_, details, more, tone, state, note) => {
    const view = cardOf(details, more)
    // The note is compared as well, so undefined in a row means that no note may appear.
    expect([view.tone, view.state, view.note]).toEqual([tone, state, note])
  })

  // The dial is the same in both lines, so the stage alone decides whether there is a dialId to
  // follow.
  test('follows a call only as long as the tool left it under way', () => {
    expect(cardOf({ stage: 'dialing', dial: raw }).dialId).toBe('d1')
    expect(cardOf({ stage: 'finished', dial: raw }).dialId).toBeUndefined()
  })

  test('a stage that the list of calls would rename stays as it is', () => {
    // Two callees to confirm but a single dial: the list must not replace the outcome of the call
    // that was made.
    const confirm = { calls: [brief, { ...brief, calleeName: '物业' }] }
    expect(cardOf({ stage: 'finished', confirm, dial: { ...ended, outcome: 'answered' } }).state).toBe(
      texts.answered,
    )
  })

  test('each of several calls has its own brief, state and record', () => {
    const second = {
      brief: { calleeName: '物业', number: '13855120746' },
      stage: 'refused',
      errorMessage: '打不了',
    }
    // The third entry is no record at all. It must keep its place, so that index 2 still yields a
    // card, with no callee and no result, instead of failing or moving the others.
    const calls = [{ brief, stage: 'dialing', dial: raw }, second, 'broken']
    const details = { stage: 'dialing', dial: raw, calls }
    // The second call must not inherit the first one's dial. Its number is expected in groups of
    // 3, 4 and 4 digits.
    expect(cardOf(details, { index: 1 })).toMatchObject({
      callee: '物业',
      number: '138 5512 0746',
      note: '打不了',
    })
    expect(cardOf(details, { index: 2 })).toMatchObject({ callee: '', state: texts.noResult })
  })

  test('the relay knows best in whose name it spoke, and with which words', () => {
    const consent = { kind: 'preference', quote: ' 以后不用问 ' }
    // The principal and the opening exist in the dial but differ from or are absent in the brief,
    // so the expectations show which source was used.
    const introduced = { ...raw, principal: '周以宁', opening: '您好，我是周以宁的AI助理。' }
    const {
      onBehalfOf,
      brief: rows,
      direct,
    } = cardOf({
      stage: 'dialing',
      dial: introduced,
      confirm: { calls: [brief] },
      consent,
    })
    expect(onBehalfOf).toBe('周以宁')
    // The first two rows come from the dial and the task from the brief, since the dial has none.
    expect(rows.map(({ text }) => text)).toEqual(['周以宁', introduced.opening, '订两束花'])
    // The quote has lost its outer spaces, and call 0 points at the one entry in the summary's
    // list.
    expect(direct).toMatchObject({ label: texts.consentPreference, quote: '以后不用问', call: 0 })
    expect(direct?.summary).toMatchObject({ principal: '周以宁', calls: [{ opening: introduced.opening }] })
    // Consent without a dial is not enough: nothing may claim yet that the call was placed
    // directly.
    expect(cardOf({ stage: 'dialing', consent }).direct).toBeUndefined()
  })

  test('without details the input tells who is called', () => {
    // The null entry must be skipped, and the spaces around the last name trimmed, before the
    // names are joined.
    const input = { calls: [{ callee_name: '甲' }, null, { callee_name: ' 乙 ' }] }
    expect(cardOf(undefined, { input }).callee).toBe('甲、乙')
    // A single call has its fields at the top level instead of in a list. The brief is expected to
    // hold one row, as the input gives neither a principal nor an opening.
    const one = { callee_name: '甲', phone_number: ' 110 ', task: '问路' }
    expect(cardOf(undefined, { input: one })).toMatchObject({
      callee: '甲',
      number: '110',
      brief: [{ text: '问路' }],
    })
  })

  test('what was said, and what was passed on', () => {
    // Four turns give three lines, because the one with blank content is dropped. The owner's
    // turns are labelled by who passed them on, and delivered must survive as false, since false
    // and absent mean different things to the transcript.
    const turns = [
      { role: 'assistant', content: ' 您好 ', interrupted: true },
      { role: 'user', content: '  ' },
      { role: 'owner', content: '白色', question: '什么颜色？', delivered: false },
      { role: 'owner', content: '快', by: 'assistant', delivered: true },
    ]
    const { transcript } = cardOf({ stage: 'dialing', dial: { ...raw, status: 'in_call', turns } })
    // The speakers are written out here instead of being taken from the shared texts, so rewording
    // those labels means changing this test.
    expect(transcript).toEqual([
      { speaker: 'AI', text: '您好', interrupted: true },
      { speaker: '你补充', text: '白色', delivered: false, question: '什么颜色？' },
      { speaker: '助理补充', text: '快', delivered: true },
    ])
  })
})
