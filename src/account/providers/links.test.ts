/*
 * Checks which links count as the end of a sign-in or a binding, and how waiting for one settles.
 * The parsers are given urls directly. The waiting runs with a fake page that hands its listeners
 * to the test and with a clock moved by hand, so each test sets the order of link, close and
 * timeout itself.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { waitForLink } from './google.ts'
import { isGoogleBoundLink, parseSignInLink } from './links.ts'

const signedIn = { token: 't', username: 'mia' }

// `undefined` says that the link isn't this sign-in's, an error that it is but brings no token.
// The first keeps a page waiting, the second ends it.
test.each([
  ['its own link', 'pemberlo://auth#token=t&user=mia&attempt=a1', signedIn],
  ['one with a slash', 'pemberlo://auth/#token=t&user=mia&attempt=a1', signedIn],
  ['one of an older relay', 'pemberlo://auth#token=t&user=mia', signedIn],
  ['one without a token', 'pemberlo://auth#attempt=a1', { error: '没有拿到登录凭据' }],
  ['one that says nothing', 'pemberlo://auth', { error: '没有拿到登录凭据' }],
  ['that of another attempt', 'pemberlo://auth#token=t&attempt=a2', undefined],
  ['that of another app', 'other://auth#token=t&attempt=a1', undefined],
  ['one with a port', 'pemberlo://auth:80#token=t', undefined],
  ['one with a query', 'pemberlo://auth?token=t#token=t', undefined],
  ['that of a binding', 'pemberlo://auth#bound=google&attempt=a1', undefined],
])('a sign-in takes %s', (_, url, link) => expect(parseSignInLink(url, 'a1')).toEqual(link))

test('a link must name its attempt where the relay asks for consent', () => {
  expect(parseSignInLink('pemberlo://auth#token=t', 'a1', { requireAttempt: true })).toBeUndefined()
  expect(isGoogleBoundLink('pemberlo://auth#bound=google&attempt=a1', 'a1')).toBe(true)
  expect(isGoogleBoundLink('pemberlo://auth#bound=google&attempt=a2', 'a1')).toBe(false)
})

/**
 * `told` is set before this returns, since `waitForLink` calls the page at once; `leave` reaches
 * it only a moment later, through the promise.
 */
function visit() {
  const clock = new ManualClock()
  const leave = vi.fn()
  let told: { onLink(url: string): void; onClosed(): void } | undefined
  const outcome = waitForLink(
    'https://relay/page',
    (url) => (url === 'mine' ? 'linked' : undefined),
    async (_, listeners) => {
      told = listeners
      return leave
    },
    clock,
  )
  return { clock, leave, outcome, page: () => told! }
}

test('a page ends with its link, also when it is reported closed first', async () => {
  const { outcome, page, leave, clock } = visit()
  await settled()
  page().onLink('of another')
  // This only starts the 600 ms of grace. The clock hasn't moved, so the next link still wins.
  page().onClosed()
  page().onLink('mine')
  await expect(outcome).resolves.toEqual({ kind: 'linked', link: 'linked' })
  // Lets the grace timer of the close run out as well: it must not leave the page a second time.
  await clock.advance(300_000)
  expect(leave).toHaveBeenCalledTimes(1)
})

test('a page ends when the user closes it, or after five minutes', async () => {
  const closed = visit()
  await settled()
  closed.page().onClosed()
  await closed.clock.advance(1000)
  await expect(closed.outcome).resolves.toEqual({ kind: 'closed' })
  const forgotten = visit()
  // Enough for the 300,000 ms of the page and the 600 ms of grace after it.
  await forgotten.clock.advance(301_000)
  await expect(forgotten.outcome).resolves.toEqual({ kind: 'timeout' })
})

test('a phone that slept while the user signed in still takes the link that wakes it', async () => {
  const { outcome, page, clock } = visit()
  // Stops right at the timeout, with the grace still to run.
  await clock.advance(300_000)
  page().onLink('mine')
  await expect(outcome).resolves.toEqual({ kind: 'linked', link: 'linked' })
})
