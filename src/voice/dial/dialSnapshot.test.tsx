/*
 * Tests `useDialSnapshot` in a real browser page, because being in sight depends on actual layout
 * and scrolling. A manual clock drives the polling, and a queue of prepared answers stands for the
 * relay, so the number of requests and pending timers can be checked exactly.
 */
import { useRef } from 'react'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ManualClock } from '#platform/manualClock.ts'
import { DialClient, DialClientContext } from './DialClient.ts'
import { useDialSnapshot } from './useDialSnapshot.ts'

const clock = new ManualClock()

function Card({ id = 'd', wanted = true }) {
  const card = useRef<HTMLParagraphElement>(null)
  const { dial, issue, final } = useDialSnapshot(id, wanted, card)
  return (
    // Nothing that is empty is surely in sight.
    <p ref={card} style={{ minHeight: 24 }}>
      {[dial?.status, issue, final && 'final'].filter(Boolean).join(' ')}
    </p>
  )
}

const text = page.getByRole('paragraph')

test('a card follows its call while it is in sight, over a sign-out, until the end', async () => {
  const dial = { id: 'd', to: '', createdAt: 1, turns: [], status: 'dialing' }
  // Handed out in order, one for each request; an extra request would get undefined and also break
  // the count at the end.
  const answers = [
    { ok: { dial } },
    { error: '', status: 401 },
    { ok: { dial: { ...dial, status: 'in_call' } } },
    { ok: { dial: { ...dial, status: 'cancelled' } } },
  ]
  const ask = vi.fn(async () => answers.shift())
  const client = new DialClient({ ask }, clock)
  await render(
    <DialClientContext value={client}>
      <div style={{ height: 200, overflow: 'auto' }} data-testid="list">
        <Card />
        <div style={{ height: 1000 }} />
      </div>
    </DialClientContext>,
  )
  await vi.waitFor(async () => {
    await clock.advance(0)
    expect(text.element().textContent).toBe('dialing')
  })

  const list = page.getByTestId('list').element()
  list.scrollTop = 900
  // Out of sight, the card must leave no timer behind; scrolled back, it has exactly one again.
  await vi.waitFor(() => expect(clock.pending).toBe(0))
  list.scrollTop = 0
  await vi.waitFor(() => expect(clock.pending).toBe(1))
  await clock.advance(3000)
  await expect.element(text).toHaveTextContent('dialing signedOut')
  // After the sign-out the retry asks at once: no time has to pass for the third answer.
  client.dials.retry()
  await clock.advance(0)
  await expect.element(text).toHaveTextContent('in_call')
  await clock.advance(60_000)
  await expect.element(text).toHaveTextContent('cancelled final')
  expect(ask).toHaveBeenCalledTimes(4)
  expect(clock.pending).toBe(0)
})

// Rendered without a provider for `DialClientContext`, so there is no client to ask.
test('where nobody can ask, the card says so', async () => {
  await render(<Card />)
  await expect.element(text).toHaveTextContent('unavailable')
})
