/*
 * Checks which HTTP statuses make `uploadWholeFile` try again. The first reply carries the status
 * and the second would succeed, so the result alone tells whether there was a second request.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { uploadWholeFile } from './uploadWholeFile.ts'

test.each([
  ['an old token', 401, true],
  ['a slow line', 408, true],
  ['a relay that wants a rest', 429, true],
  ['a refusal', 413, false],
])('%s', async (_, status, isTriedAgain) => {
  const clock = new ManualClock()
  const replies = [
    { status, body: { error: 'No' } },
    { status: 200, body: { id: 'file-1' } },
  ]
  const sending = uploadWholeFile({
    auth: () => ({ base: 'https://relay.example.org', token: 'token' }),
    file: new Blob(['a']),
    name: 'a.txt',
    timeoutMs: 1000,
    transport: async () => replies.shift()!,
    clock,
  })
  // Exactly the first pause; a final refusal sets no timer and leaves the second reply unused.
  await clock.advance(700)
  expect(await sending).toEqual(
    isTriedAgain ? { ok: true, id: 'file-1', name: 'a.txt', size: 1 } : { ok: false, error: 'No' },
  )
})
