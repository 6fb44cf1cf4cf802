/*
 * Checks that putting the offer off closes it only once the relay has accepted that, and that a
 * refusal leaves it open with its reason.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { testRelay } from '#relay/testRelay.ts'
import { QuickLogin } from './QuickLogin.ts'

afterEach(() => {
  vi.unstubAllGlobals()
})

test('the offer is put off once the relay knows of it, and stays with the reason before that', async () => {
  const put = 'POST /account/identity/ack'
  const { ctl, count, replies } = testRelay('ye', { [put]: 503 })
  const fetchHosted = vi.fn(async () => {})
  const form = new QuickLogin(Object.assign(ctl, { fetchHosted }) as unknown as MultiNodeController)
  // The first call marks the form as running before it awaits anything, so the other two return
  // without a request.
  await Promise.all([form.later(), form.later(), form.add('google')])
  expect(form.snapshot()).toMatchObject({ closed: false, running: undefined, error: 'HTTP 503' })
  expect([count(put), fetchHosted.mock.calls.length]).toEqual([1, 0])
  replies[put] = { ok: true }
  await form.later()
  expect(form.snapshot()).toMatchObject({ closed: true, error: '' })
})
