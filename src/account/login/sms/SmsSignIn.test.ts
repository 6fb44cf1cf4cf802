import { afterEach, expect, test, vi } from 'vitest'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../../sandbox/server.ts'
import { smsCode } from '../../../../sandbox/sms.ts'
import { ConsentAgreement } from '../ConsentAgreement.ts'
import { SmsSignIn, type SmsSignInHost } from './SmsSignIn.ts'

const phone = testPhone(startSandbox, { speed: 1000 })
const clock = { now: Date.now, after: () => () => {}, every: () => () => {} }

afterEach(() => {
  vi.restoreAllMocks()
})

const noAnswer = () => {
  throw new TypeError('Failed to fetch')
}

test.each([
  ['no answer', '13600136001', noAnswer],
  ['trouble before the relay', '13600136002', () => new Response('{}', { status: 502 })],
  ['half an answer', '13600136003', () => new Response('{"kind":', { status: 200 })],
])('an account that was made with %s is entered by the next try', async (_, number, reply) => {
  const completed = vi.fn<SmsSignInHost['completed']>(async () => {})
  const yes = async () => true
  const host: SmsSignInHost = {
    base: phone.sandbox.url,
    agreement: new ConsentAgreement(() => {}, yes),
    consentVersion: async () => undefined,
    consentOutdated: vi.fn(),
    signedIn: vi.fn(),
    completed,
  }
  const form = new SmsSignIn('signin', host, clock)
  form.code.setPhone(number)
  await form.code.send()
  form.code.setCode(smsCode)
  await form.code.verify()
  form.choose('register')
  const username = `mia${Date.now().toString(36)}`
  form.edit({ username, password: 'long enough', confirmation: 'long enough' })

  const { fetch } = globalThis
  vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
    await fetch(...request)
    return reply()
  })
  await form.complete()
  expect([form.snapshot().error === '', completed.mock.calls.length]).toEqual([false, 0])
  await form.complete()
  expect(form.snapshot().error).toBe('')
  expect(completed.mock.calls.map(([, credentials]) => credentials.username)).toEqual([username])
})
