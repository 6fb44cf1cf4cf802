/*
 * Runs the call cards in a real browser page against a DialClient whose relay is a mock. Each test
 * gets its own client from relayWith, renders cards within its context, and then changes
 * known.dial to play what happens at the relay; the cards learn of it through their next reading
 * or through the answer to a POST. Cards that are rendered with the same within share one client
 * and therefore its records. Most waits are shortened by the hasty clock, while tests that depend
 * on exact times move a ManualClock by hand.
 */
import type { ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { announce } from '#ui/announce.ts'
import { OutboundCallActionRow } from './card/OutboundCallActionRow.tsx'
import { OutboundCallToolCard } from './card/OutboundCallToolCard.tsx'
import { DialClient, DialClientContext } from './DialClient.ts'
import { CallQuestionCard } from './reports/CallQuestionCard.tsx'

// Vitest lifts this above the imports, so the cards get the mock as well, and the tests can read
// from it what would have been announced. It is one mock for the whole file, so its calls add up
// until it is cleared.
vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

agreeToAi()

// The tests find texts and buttons by their Chinese wording.
setLocale('zh')

const brief = { calleeName: '海棠花店', number: '057187654321', opening: '想订花。', task: '订两束花' }
/**
 * The stages of one call build on each other by spreading: ringing, then talking with one line
 * said, then over. They share the id d1, so replacing one by another reads as progress of the same
 * call.
 */
const ringing = { id: 'd1', to: brief.number, status: 'dialing', createdAt: Date.now(), turns: [] }
const said = { role: 'assistant', content: '您好', at: Date.now() }
const talking = { ...ringing, status: 'in_call', callId: 'c1', turns: [said] }
/**
 * With askedAt at 1, the span from asking to expiry is enormous, so the minimum that DialClient
 * takes when it converts to the phone's time is expiresAt itself. The question thus ends 60
 * seconds after this file was loaded.
 */
const question = { id: 'q1', text: '什么颜色？', askedAt: 1, expiresAt: Date.now() + 60_000 }
const over = { ...talking, status: 'ended', outcome: 'answered', final: true }

/** The relay is asked again soon. */
const hasty: Clock = { ...systemClock, after: (ms, action) => systemClock.after(ms / 20, action) }

/** A relay that knows one call, or none. */
function relayWith(dial: object | undefined, clock = hasty) {
  // The dial sits in an object so that a test can replace it after the client has been built; ask
  // looks it up anew at each call.
  const known = { dial }
  // GET and POST are answered alike, with the call as it stands, so a POST changes nothing at the
  // relay unless the test does it. Without a dial the answer is a 404, which DialClient.read turns
  // into the state missing.
  const ask = vi.fn(async (_method: string, _path: string) =>
    known.dial ? { ok: { dial: known.dial } } : { status: 404, body: undefined },
  )
  // DialClient needs nothing but ask from its first argument; the cast is there because the mock's
  // type is narrower than the real one.
  const client = new DialClient({ ask } as unknown as ConstructorParameters<typeof DialClient>[0], clock)
  const within = (cards: ReactNode) => <DialClientContext value={client}>{cards}</DialClientContext>
  return { known, ask, within }
}

/**
 * The card's own details still say that the phone is ringing. A conversation that shows up in a
 * test has therefore come from the relay.
 */
const placed = { kind: 'outbound-call', brief, stage: 'dialing', dial: ringing }
const card = <OutboundCallToolCard details={placed} result />
const report = {
  dialId: 'd1',
  questionId: 'q1',
  calleeName: '',
  number: '1',
  question: question.text,
  turns: [],
}
/**
 * A locator is looked up afresh at each use, so it can be made before anything is rendered.
 */
const log = page.getByRole('log')

test('a call that was watched keeps its conversation in sight; one that was over has it behind its details', async () => {
  const { known, within } = relayWith(talking)
  const { unmount } = await render(within(card))
  await expect.element(log).toHaveTextContent('您好')
  await expect.element(page.getByText(/^\d+:\d\d$/)).toBeVisible()
  // The hasty clock divides waits by 20, so the polling interval of 3000 ms comes to 150 ms and
  // the change shows up well within the time that expect.element keeps trying.
  known.dial = over
  await expect.element(page.getByRole('status')).toHaveTextContent('已打完')
  await expect.element(log).toHaveTextContent('您好')
  await unmount()

  // The same client is used again, but this card has never seen the call under way, so the
  // conversation is folded behind the button, which counts its one line.
  await render(within(card))
  await expect.element(page.getByRole('button', { name: '查看详情 · 通话记录 1' })).toBeVisible()
  await expect.element(log).not.toBeInTheDocument()
})

test('nothing pulses, counts or can be ended in a call that the relay has forgotten', async () => {
  const { known, within } = relayWith(talking)
  const { container } = await render(within(card))
  const hangUp = page.getByRole('button', { name: '挂断' })
  await expect.element(hangUp).toBeVisible()
  known.dial = undefined
  await expect.element(page.getByText('服务器上找不到这通电话')).toBeVisible()
  await expect.element(hangUp).not.toBeInTheDocument()
  await expect.element(page.getByRole('textbox')).not.toBeInTheDocument()
  // This check doesn't retry. It has to follow the awaited ones, which make sure that the card has
  // already learned of the loss.
  expect(container.textContent).not.toMatch(/\d:\d\d/)
  await expect.poll(() => container.getAnimations({ subtree: true })).toEqual([])
})

test('nobody is told to answer in a call that the relay has forgotten', async () => {
  const { within } = relayWith(undefined)
  await render(within(<CallQuestionCard question={report} />))
  await expect.element(page.getByText('服务器上找不到这通电话')).toBeVisible()
  await expect.element(page.getByRole('textbox')).not.toBeInTheDocument()
  await expect.element(page.getByText('对方在电话里等着', { exact: false })).not.toBeInTheDocument()
})

// The first card has already put a record without a question into the shared client when the
// question card joins. That older record must not make the new card believe that its question is
// over.
test('a question waits although the record that other cards share is older', async () => {
  const clock = new ManualClock(Date.now())
  const { known, within } = relayWith(talking, clock)
  const { rerender } = await render(within(card))
  await clock.advance(0)
  await expect.element(log).toBeVisible()
  known.dial = { ...talking, pendingQuestion: question }
  await rerender(
    within(
      <>
        {card}
        <CallQuestionCard question={report} />
      </>,
    ),
  )
  await clock.advance(0)
  await expect.element(page.getByText('AI 正在电话里等你的回答')).toBeVisible()
  // The whole list of calls is compared, so a second announcement would fail the test as well.
  expect(vi.mocked(announce).mock.calls).toEqual([['电话里对方在问 · 什么颜色？']])
  await expect.element(page.getByText('这个问题已经过去了', { exact: false })).not.toBeInTheDocument()
  known.dial = talking
  // The question expires 60 seconds after the file was loaded, and this clock started later than
  // that, so a step of 60,000 ms surely reaches the end. The relay's record has to lose the
  // question first, or the next reading would bring it back.
  await clock.advance(60_000)
  await expect.element(page.getByText('这个问题已经过去了', { exact: false })).toBeVisible()
  expect(vi.mocked(announce).mock.lastCall).toEqual([expect.stringContaining('这个问题已经过去了')])
})

test('a question that was over before anybody looked is no news', async () => {
  // Earlier announcements would otherwise count against the last expectation.
  vi.mocked(announce).mockClear()
  const { within } = relayWith(over)
  await render(within(<CallQuestionCard question={report} />))
  await expect.element(page.getByText('这个问题已经过去了', { exact: false })).toBeVisible()
  expect(announce).not.toHaveBeenCalled()
})

test('an answer whose receipt was lost shows once the callee has got it', async () => {
  const clock = new ManualClock(Date.now())
  // The relay has the answer, but the callee hasn't heard it yet: delivered is false.
  const answer = { role: 'owner', content: '白的', at: 1, by: 'owner', questionId: 'q1', delivered: false }
  const { known, within } = relayWith({ ...talking, turns: [said, answer] }, clock)
  await render(within(<CallQuestionCard question={report} />))
  // Each step is as long as the polling interval of DialClient. The first passes with the answer
  // undelivered, the second lets a reading find it delivered.
  await clock.advance(3000)
  known.dial = { ...talking, turns: [said, { ...answer, delivered: true }] }
  await clock.advance(3000)
  await expect.element(page.getByRole('status')).toHaveTextContent('「白的」')
})

test('another try that was called off elsewhere is announced no more', async () => {
  const nextRetry = { id: 'd2', attempt: 2, status: 'scheduled', scheduledAt: Date.now() + 600_000 }
  // The call itself is final, yet its scheduled nextRetry makes hasRetryAhead true, which is what
  // the stop button goes with.
  const { known, within } = relayWith({ ...over, outcome: 'no_answer', nextRetry })
  const calledOff = { kind: 'outbound-call-action', action: 'cancel', ok: true, message: '', dialId: 'd1' }
  const { rerender } = await render(within(card))
  const stop = page.getByRole('button', { name: '不再重拨' })
  await expect.element(stop).toBeVisible()
  known.dial = { ...over, nextRetry: { ...nextRetry, status: 'cancelled' } }
  await rerender(
    within(
      <>
        {card}
        <OutboundCallActionRow name="outbound_call_cancel" details={calledOff} />
      </>,
    ),
  )
  await expect.element(stop).not.toBeInTheDocument()
})

test('another try can be called off by whoever’s clock is fast, until it begins', async () => {
  // The planned time lies five minutes back, as it looks to a phone whose clock is fast. The
  // button has to go by the status, which is still scheduled, and not by the time.
  const nextRetry = { id: 'd2', attempt: 2, status: 'scheduled', scheduledAt: Date.now() - 300_000 }
  const { known, within } = relayWith({ ...over, outcome: 'no_answer', nextRetry })
  await render(within(card))
  const stop = page.getByRole('button', { name: '不再重拨' })
  await expect.element(stop).toBeVisible()
  // An element that is visible at once could still vanish a moment later, so the test gives it 100
  // ms of real time before looking again.
  await new Promise((resolve) => setTimeout(resolve, 100))
  await expect.element(stop).toBeVisible()
  known.dial = { ...over, nextRetry: { ...nextRetry, status: 'dialing' } }
  document.dispatchEvent(new Event('visibilitychange'))
  await expect.element(stop).not.toBeInTheDocument()
})

// The first value completes the title, the second decides whether the answer to the cancellation
// is lost.
test.each([
  ['', false],
  [', also when the answer gets lost', true],
])(
  'no further try%s: the call that nobody answered is called off, not the one that is planned',
  async (_, isLost) => {
    const nextRetry = { id: 'd2', attempt: 2, status: 'scheduled', scheduledAt: Date.now() + 600_000 }
    const { known, ask, within } = relayWith({ ...over, outcome: 'no_answer', nextRetry })
    await render(within(card))
    const stop = page.getByRole('button', { name: '不再重拨' })
    await expect.element(stop).toBeEnabled()
    // This is set before the click, so that both the answer and any later reading show the retry
    // as cancelled. When the answer is lost, cancel gets no dial from it, expires the record of
    // d1, and the truth has to come from a new reading.
    known.dial = { ...over, nextRetry: { ...nextRetry, status: 'cancelled' } }
    if (isLost) ask.mockResolvedValueOnce({ status: undefined as never, body: undefined })
    await stop.click()
    await expect.element(stop).not.toBeInTheDocument()
    await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
    const [order] = ask.mock.calls.filter(([method]) => method === 'POST')
    // The order names d1, the call that nobody answered, although the retry has an id of its own,
    // d2.
    expect(order?.slice(0, 2)).toEqual(['POST', '/v1/aiccs/dials/d1/cancel'])
  },
)

// The relay goes on reporting the call as in progress after the POST, so the button has to
// disappear because of the wish itself and not because of a new status.
test('whoever has hung up isn’t offered it again while the call comes to its end', async () => {
  const { ask, within } = relayWith(talking)
  await render(within(card))
  const hangUp = page.getByRole('button', { name: '挂断' })
  await hangUp.click()
  await expect.element(hangUp).not.toBeInTheDocument()
  await expect.element(log).toBeVisible()
  expect(ask.mock.calls.filter(([method]) => method === 'POST')).toHaveLength(1)
})

test('a call that ended though the answer got lost is no longer said to go on', async () => {
  const { ask, known, within } = relayWith(talking)
  await render(within(card))
  // The usual answers are kept for GET, so readings go on working while each POST gets an answer
  // without status or body.
  const usual = ask.getMockImplementation()!
  ask.mockImplementation(async (method, path) =>
    method === 'GET' ? usual(method, path) : { status: undefined as never, body: undefined },
  )
  await page.getByRole('button', { name: '挂断' }).click()
  const alert = page.getByRole('alert')
  await expect.element(alert).toHaveTextContent('没能挂断')
  // The call has ended but isn't marked as final, so the card says that the result is being
  // confirmed. The failure message has to go, as there is nothing left to hang up.
  known.dial = { ...talking, status: 'ended' }
  await expect.element(page.getByRole('status')).toHaveTextContent('正在确认结果')
  await expect.element(alert).not.toBeInTheDocument()
})

test('an answer that came too late is nothing that the next question has to do with', async () => {
  const { known, ask, within } = relayWith({ ...talking, pendingQuestion: question })
  await render(within(card))
  const box = page.getByRole('group')
  await box.getByRole('textbox').fill('红色')
  const usual = ask.getMockImplementation()!
  // A refusal with 409 carries the current call in its body. DialClient takes the dial from there
  // too and puts it into the record, so the second question arrives together with the refusal of
  // the first answer.
  ask.mockImplementation(async (method, path) => {
    if (method === 'GET') return usual(method, path)
    known.dial = { ...talking, pendingQuestion: { ...question, id: 'q2', text: '几点来取？' } }
    return { status: 409, body: { dial: known.dial } } as never
  })
  await box.getByRole('button').click()
  await expect.element(box).toHaveTextContent('几点来取？')
  // The text was written for q1, so it must not be left in the box for q2; nor may the button stay
  // busy or the refusal be shown there.
  await expect.element(box.getByRole('textbox')).toHaveValue('')
  await expect.element(box.getByRole('button')).toHaveTextContent('回答')
  await expect.element(box.getByRole('alert')).not.toBeInTheDocument()
})
