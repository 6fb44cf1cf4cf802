/*
 * Takes the consent screens from click to stored result in a browser, with a fake controller and a
 * stubbed `fetch`. The AI consent store is shared by the whole module, so each AI test binds a
 * controller with its own username before it asks anything.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { heldReply } from '#relay/testRelay.ts'
import { aiConsentStore, ensureAiConsent } from '#shared/account/aiConsent.ts'
import { defaultSignInConfig } from '#shared/account/loginConfig.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { AiConsentHost } from './AiConsentHost.tsx'
import { AiConsentSettingsPage } from './AiConsentSettingsPage.tsx'
import { bindAiConsentController } from './aiConsent.ts'
import { LaunchConsentGate } from './LaunchConsentGate.tsx'
import { PrivacyGuide } from './PrivacyGuide.tsx'

/**
 * The exact match matters: '同意' is also part of '不同意' and '撤回同意', and a loose name would find
 * several buttons.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })

/**
 * A signed-in controller whose `changes` never fire; `traits` come last, so a test can replace any
 * default.
 */
function controller(traits: Partial<MultiNodeController> = {}) {
  return {
    changes: { subscribe: () => () => {}, snapshot: () => 0 },
    username: 'mia',
    account: 'mia',
    relayUrl: 'wss://relay.test',
    httpAuth: () => ({ base: 'https://relay.test', token: 't' }),
    fetchHosted: vi.fn(async () => {}),
    ...traits,
  } as unknown as MultiNodeController
}

// A version left in storage would keep the guide from asking, and the texts below are looked up in
// Chinese.
beforeEach(() => {
  localStorage.clear()
  setLocale('zh')
})

test('nothing but agreement leads past the gate of the first start', async () => {
  const onAgree = vi.fn()
  await render(<LaunchConsentGate relayUrl="wss://relay.test" onAgree={onAgree} />)
  expect(dispatchBack()).toBe(true)
  await button('不同意').click()
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('没法为你提供')
  // Back in the declined view returns to the question, which is why the agree button can be found
  // next.
  expect(dispatchBack()).toBe(true)
  await button('同意').click()
  expect(onAgree).toHaveBeenCalledTimes(1)
  expect(localStorage.getItem('tovra.privacyGuideOffline')).toBe('2026-10-21')
})

test('the guide tells a refusal of the relay, and asks once', async () => {
  const reply = (status: number, body: object) => vi.fn(async () => Response.json(body, { status }))
  const asked = reply(503, { error: '稍后再试' })
  vi.stubGlobal('fetch', asked)
  // The account's own consent decides here, so the default sign-in config has no influence on the
  // version.
  const identity = { consent: { current: 'v2', accepted: false, prompt: true } }
  const ctl = controller({ identity } as never)
  const guide = (native: boolean) => (
    <PrivacyGuide ctl={ctl} connected config={defaultSignInConfig} native={native} />
  )
  // The same open question stays hidden outside the native app.
  const { rerender } = await render(guide(false))
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  await rerender(guide(true))
  await button('同意').click()
  // After the 503 the card stays with the relay's message and no version is stored, so the user
  // can answer again.
  await expect.element(page.getByRole('alert')).toHaveTextContent('稍后再试')

  vi.stubGlobal('fetch', reply(200, { ok: true }))
  await button('不同意').click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  // A refusal that the relay took is remembered like an agreement, so `v2` is not asked about
  // twice.
  expect(localStorage.getItem('tovra.privacyGuide')).toBe('v2')
  vi.unstubAllGlobals()
})

// The relay answers 404 throughout, yet the agreement at the end still counts on this device.
test('whoever declines the use of AI can change their mind at once', async () => {
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => Response.json({}, { status: 404 })),
  )
  const ctl = controller()
  bindAiConsentController(ctl)
  await render(<AiConsentHost ctl={ctl} connected />)
  // Two callers ask at the same time but share one sheet: a single click settles both promises.
  const answers = Promise.all([ensureAiConsent(), ensureAiConsent()])
  await button('暂不').click()
  await expect(answers).resolves.toEqual([false, false])
  // Asking again right after the refusal resolves to false without another click.
  await expect(ensureAiConsent()).resolves.toBe(false)

  // Both the status message and the dialog it opens have a button of this name, so each lookup is
  // limited to its role.
  await page.getByRole('status').getByRole('button', { name: '同意' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '同意' }).click()
  await expect.poll(() => aiConsentStore.snapshot().accepted).toBe(true)
  await expect(ensureAiConsent()).resolves.toBe(true)
  vi.unstubAllGlobals()
})

test('a question that goes with its screen counts as declined, and may be put again', async () => {
  const ctl = controller({ username: 'leo', httpAuth: () => null })
  bindAiConsentController(ctl)
  const { unmount } = await render(<AiConsentHost ctl={ctl} connected={false} />)
  const answer = ensureAiConsent()
  await expect.element(button('同意')).toBeVisible()
  // Removing the host has to settle the waiting promise; otherwise the caller would hang for good.
  await unmount()
  await expect(answer).resolves.toBe(false)

  // Clears what the store holds, so the next call puts the question again.
  aiConsentStore.reset()
  await render(<AiConsentHost ctl={ctl} connected={false} />)
  const again = ensureAiConsent()
  await button('同意').click()
  await expect(again).resolves.toBe(true)
})

test('what was withdrawn on another device counts here as soon as somebody returns', async () => {
  const state = { version: 'ai-2026-10-21', recorded: true, providers: [], services: [] }
  // The stub reads this variable at each request, so assigning it later changes what the relay
  // reports.
  let agreement: object = { accepted: true, acceptedAt: Date.now() }
  vi.stubGlobal('fetch', async () => Response.json({ ...state, ...agreement }))
  const ctl = controller({ username: 'eve' })
  bindAiConsentController(ctl)
  const { unmount } = await render(<AiConsentHost ctl={ctl} connected />)
  const isAccepted = () => aiConsentStore.snapshot().accepted
  await expect.poll(isAccepted).toBe(true)
  // The extra millisecond puts the withdrawal after the agreement even if both fall into the same
  // tick.
  agreement = { accepted: false, withdrawnAt: Date.now() + 1 }
  // Stands for the user coming back to the window, which makes the app ask the relay again.
  window.dispatchEvent(new Event('focus'))
  await expect.poll(isAccepted).toBe(false)
  await unmount()
  vi.unstubAllGlobals()
})

test('an agreement that can’t be taken back now still holds, and the user hears why', async () => {
  // Reading finds nothing and writing fails, so the agreement below holds locally while the
  // withdrawal is turned down.
  vi.stubGlobal('fetch', async (_: string, { method }: RequestInit = {}) =>
    Response.json({ error: '稍后再试' }, { status: method === 'GET' ? 404 : 503 }),
  )
  const ctl = controller({ username: 'ann' })
  bindAiConsentController(ctl)
  const { unmount } = await render(<AiConsentSettingsPage ctl={ctl} onBack={() => {}} />)
  const withdraw = async () => {
    await button('撤回同意').click()
    await page.getByRole('alertdialog').getByRole('button', { name: '撤回同意' }).click()
  }
  await button('同意').click()
  await withdraw()
  await expect.element(page.getByRole('alert')).toHaveTextContent('稍后再试')
  await expect.element(button('撤回同意')).toBeEnabled()
  expect(aiConsentStore.snapshot().accepted).toBe(true)

  // Holds the reply back, so the disabled button can be seen and the page closed before the relay
  // answers.
  const { reply, give } = heldReply<Response>()
  vi.stubGlobal('fetch', () => reply)
  await withdraw()
  await expect.element(button('撤回同意')).toBeDisabled()
  await unmount()
  give(Response.json({ error: '稍后再试' }, { status: 403 }))
  // The page with its alert is gone by now, so the failure has to appear in a status message
  // outside it.
  await expect.element(page.getByRole('status')).toHaveTextContent('没有撤回成功：稍后再试')
  vi.unstubAllGlobals()
})
