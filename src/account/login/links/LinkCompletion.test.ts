/*
 * Runs LinkCompletion over HTTP against a sandbox relay, once for a new account that needs a
 * proven phone number and once for an existing account with its password. Both tests get a ticket
 * from the sandbox's Apple routes, build the form with setUp and watch the completed mock, where
 * both paths end. The first also drives SmsSignIn through form.phoneHost, so the hand-over between
 * the two is tested as well.
 */
import { expect, test, vi } from 'vitest'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../../sandbox/server.ts'
import { smsCode } from '../../../../sandbox/sms.ts'
import { ConsentAgreement } from '../ConsentAgreement.ts'
import { SmsSignIn, type SmsSignInHost } from '../sms/SmsSignIn.ts'
import { LinkCompletion } from './LinkCompletion.ts'

const phone = testPhone(startSandbox, { speed: 1000 })

/**
 * No timer fires with this clock: after and every only hand back an empty cancel function.
 */
const clock = { now: Date.now, after: () => () => {}, every: () => () => {} }

async function post(path: string, body: object) {
  const headers = { 'content-type': 'application/json' }
  return (
    await fetch(phone.sandbox.url + path, { method: 'POST', headers, body: JSON.stringify(body) })
  ).json()
}

async function appleTicket(appleId: string) {
  const { nonce } = await post('/auth/apple/nonce', {})
  const proof = { identityToken: appleId, authorizationCode: `code of ${appleId}`, nonce }
  return post('/auth/apple/native', { ...proof, surface: 'apple' })
}

function setUp(apple: { ticket: string; needsPhone: boolean }) {
  const completed = vi.fn<SmsSignInHost['completed']>(async () => {})
  const host: SmsSignInHost = {
    base: phone.sandbox.url,
    agreement: new ConsentAgreement(
      () => {},
      async () => true,
    ),
    consentVersion: async () => '2026-10-21',
    consentOutdated: vi.fn(),
    signedIn: vi.fn(),
    completed,
  }
  return { form: new LinkCompletion(apple, host), completed }
}

test('a new account for an Apple ID waits for the phone number and then is made at once', async () => {
  // With needsPhone forced to false, the form learns only from the relay's refusal that a number
  // is needed, which is also what fills phoneNotice.
  const { form, completed } = setUp({ ...(await appleTicket('mia@apple')), needsPhone: false })
  const username = `mia${Date.now().toString(36)}`
  form.edit({ username, password: 'long enough', confirmation: 'long enough' })
  await form.submit()
  expect(form.snapshot()).toMatchObject({ provingPhone: true, error: '' })
  expect(form.snapshot().phoneNotice).not.toBe('')

  const { code } = new SmsSignIn('pending', form.phoneHost, clock, { asksTerms: false })
  code.setPhone('13600136000')
  await code.send()
  code.setCode(smsCode)
  await code.verify()
  // The pending callback starts submit without awaiting it, so verify can return before the
  // account is made.
  await vi.waitFor(() => expect(completed).toHaveBeenCalled())
  expect(completed.mock.lastCall?.[1]).toEqual({ username, password: 'long enough' })
})

test('an existing account is linked with its password', async () => {
  const { username, password } = phone.newAccount()
  const { form, completed } = setUp(await appleTicket('lin@apple'))
  form.setRegistering(false)
  form.edit({ username, password: 'wrong' })
  await form.submit()
  // busy has to be false again here, or the second submit would return at once.
  expect(form.snapshot()).toMatchObject({ busy: false, error: expect.stringMatching(/密码|password/) })
  form.edit({ password })
  await form.submit()
  expect(completed).toHaveBeenCalledTimes(1)
})
