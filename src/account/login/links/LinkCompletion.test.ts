import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Sandbox, startSandbox } from '../../../../sandbox/server.ts'
import { smsCode } from '../../../../sandbox/sms.ts'
import { ConsentAgreement } from '../ConsentAgreement.ts'
import { SmsSignIn, type SmsSignInHost } from '../sms/SmsSignIn.ts'
import { LinkCompletion } from './LinkCompletion.ts'

let sandbox: Sandbox

beforeAll(async () => {
  sandbox = await startSandbox({ speed: 1000 })
})
afterAll(() => {
  expect(sandbox.faults()).toEqual([])
  return sandbox.close()
})

const clock = { now: Date.now, after: () => () => {}, every: () => () => {} }

async function post(path: string, body: object) {
  const headers = { 'content-type': 'application/json' }
  return (await fetch(sandbox.url + path, { method: 'POST', headers, body: JSON.stringify(body) })).json()
}

async function appleTicket(appleId: string) {
  const { nonce } = await post('/auth/apple/nonce', {})
  const proof = { identityToken: appleId, authorizationCode: `code of ${appleId}`, nonce }
  return post('/auth/apple/native', { ...proof, surface: 'apple' })
}

function setUp(apple: { ticket: string; needsPhone: boolean }) {
  const completed = vi.fn<SmsSignInHost['completed']>(async () => {})
  const host: SmsSignInHost = {
    base: sandbox.url,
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
  const { form, completed } = setUp({ ...(await appleTicket('mia@apple')), needsPhone: false })
  const username = `mia${Date.now().toString(36)}`
  form.edit({ username, password: 'long enough', confirmation: 'long enough' })
  await form.submit()
  expect(form.snapshot()).toMatchObject({ provingPhone: true, error: '' })
  expect(form.snapshot().phoneNotice).not.toBe('')

  const phone = new SmsSignIn('pending', form.phoneHost, clock, { asksTerms: false })
  phone.code.setPhone('13600136000')
  await phone.code.send()
  phone.code.setCode(smsCode)
  await phone.code.verify()
  await vi.waitFor(() => expect(completed).toHaveBeenCalled())
  expect(completed.mock.lastCall?.[1]).toEqual({ username, password: 'long enough' })
})

test('an existing account is linked with its password', async () => {
  const { username, password } = sandbox.control({ action: 'account' }) as Record<string, string>
  const { form, completed } = setUp(await appleTicket('lin@apple'))
  form.setRegistering(false)
  form.edit({ username, password: 'wrong' })
  await form.submit()
  expect(form.snapshot()).toMatchObject({ busy: false, error: expect.stringMatching(/密码|password/) })
  form.edit({ password })
  await form.submit()
  expect(completed).toHaveBeenCalledTimes(1)
})
