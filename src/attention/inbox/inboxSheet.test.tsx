/*
 * Runs the inbox sheet in a browser page over a store whose computer is a fake. `open` builds that
 * fake from the given `get`, `answer` and `items`, starts the store on it and renders the sheet
 * over `store.sheet`. A test then drives the store with calls such as `openRequest` and
 * `readAgain`, and looks at the page by role, label and text. The fake's listeners never fire, so
 * a change on the computer's side shows once something makes the store read again. The mock of
 * `announce` is shared by all tests here and isn't reset, which is why they look at its last call.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { endGeneration } from '#relay/http/signIn.ts'
import { heldReply } from '#relay/testRelay.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { announce } from '#ui/announce.ts'
import { Opened } from '#ui/layers/Over.tsx'
import { OverPage } from '#ui/layers/OverPage.tsx'
import { bringLineBack } from '#ui/testLineBack.ts'
import type { AttentionAdapter } from './AttentionAdapter.ts'
import { AttentionInboxStore } from './AttentionInboxStore.ts'
import { InboxSheet } from './InboxSheet.tsx'

// Vitest hoists this above the imports, so the code under test gets the mock as well.
vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

agreeToAi()

// Fields and buttons are looked up by their Chinese labels, so the language has to be set before
// anything renders.
setLocale('zh')

/**
 * Stands for a subscription: it never calls back, and what it returns for unsubscribing does
 * nothing.
 */
const nothing = () => () => {}
const item = { v: 1, revision: 1, kind: 'question', state: 'pending', at: 1, world: 'workspace', runId: 'r' }

/**
 * The question contains the id, so a test can tell from the text on the page which request is
 * open.
 */
const request = (id: string) => ({
  item: { ...item, id, sessionId: id },
  request: { question: `${id}的密码`, secret: true, options: [] },
})

/** The inbox of somebody whose computer tells of each request in this way. */
async function open(
  get: (host: string, id: string) => Promise<object>,
  answer: () => Promise<object> = () => Promise.reject(new Error('电脑端无响应')),
  items: readonly object[] = [],
) {
  const hosts = {
    hosts: () => [{ id: 'mac', name: 'Mac', online: true }],
    onHosts: nothing,
    onMetadata: nothing,
    onResume: nothing,
    watch: nothing,
    isGone: () => false,
    // Empty in most tests: they open a request by its id, which is then read through `get`.
    list: async () => ({ items }),
    get,
    onOpenRequest: async () => true,
    answer,
  } as unknown as AttentionAdapter
  const store = new AttentionInboxStore(hosts)
  // `start` returns what stops the store, so no store keeps running into the next test.
  onTestFinished(store.start())
  await render(<Opened over={store.sheet}>{(_, close) => <InboxSheet store={store} close={close} />}</Opened>)
  return store
}

test('a password that was typed for one request never stands in the next one', async () => {
  const store = await open(async (_, id) => request(id))
  // A locator is looked up again at each use, so it can be made before the field exists and later
  // finds the field of the second request.
  const field = page.getByRole('textbox', { name: '私密输入' })
  store.openRequest('mac', '邮箱')
  await field.fill('heron')
  // As a tap on its notification does.
  store.openRequest('mac', '网银')
  await expect.element(page.getByText('网银的密码')).toBeVisible()
  await expect.element(field).toHaveValue('')
})

test('what is asked is read out once it is there', async () => {
  const store = await open(async (_, id) => request(id))
  store.openRequest('mac', '邮箱')
  // Reading the request is asynchronous, so the call is polled for.
  await expect.poll(() => vi.mocked(announce).mock.lastCall).toEqual(['邮箱的密码'])
})

test('a request that a notification names shows above the picture that is being looked at', async () => {
  const store = await open(async (_, id) => request(id))
  await render(
    <OverPage>
      <div style={{ position: 'absolute', inset: 0, background: 'black' }} />
    </OverPage>,
  )
  store.openRequest('mac', '邮箱')
  // A trial click makes the checks of a real one without pressing. It fails if the black picture
  // lies over the field and would catch the tap.
  await page.getByRole('textbox', { name: '私密输入' }).click({ trial: true })
})

test('what has waited since another day says so', async () => {
  // Months count from 0, so 4 is May. The date is made in local time, which is why 22:00 is
  // expected below wherever the test runs.
  const at = new Date(2026, 4, 3, 22).getTime()
  const store = await open(async () => ({}), undefined, [{ ...item, id: 'q', sessionId: 'q', at }])
  store.open()
  await expect.element(page.getByText('5/3 22:00')).toBeVisible()
})

test('what was being written when a task broke off can still be taken elsewhere', async () => {
  // `get` reads this variable at each call, so assigning it changes what the next read finds.
  let now: object = { item: { ...item, id: 'q' }, request: { question: '讲哪些事？', options: [] } }
  const store = await open(async () => now)
  store.openRequest('mac', 'q')
  await page.getByRole('textbox', { name: '补充回答' }).fill('装修的进度')
  // The later revision comes without its `request`, so the question is gone and what was typed has
  // to be kept apart from it.
  now = { item: { ...item, id: 'q', revision: 2, state: 'interrupted' } }
  store.readAgain()
  // The text has moved to a field with another label, where it can be copied from.
  await expect.element(page.getByRole('textbox', { name: '你写下的内容' })).toHaveValue('装修的进度')
})

test('an answer that has arrived never looks left over, though its word comes late', async () => {
  let now: object = { item: { ...item, id: 'sent' }, request: { question: '讲哪些事？', options: [] } }
  // Holds back the reply to the answer until `word.give`, so the request can be over before its
  // answer is confirmed.
  const word = heldReply<object>()
  const store = await open(
    async () => now,
    () => word.reply,
  )
  store.openRequest('mac', 'sent')
  await page.getByRole('textbox', { name: '补充回答' }).fill('装修的进度')
  const send = page.getByRole('button', { name: '提交回答' })
  await send.click({ trial: true })
  await send.click()
  now = { item: { ...item, id: 'sent', revision: 2, state: 'resolved' } }
  store.readAgain()
  await expect.element(page.getByText('这条请求已经结束，各端无需再回答。')).toBeVisible()
  expect(vi.mocked(announce).mock.lastCall).toEqual(['这条请求已经结束，各端无需再回答。'])
  // `query` looks once and gives null if nothing matches; the wait for the closing words above
  // makes that one look enough.
  expect(page.getByRole('textbox').query()).toBeNull()
  word.give({ accepted: true })
  // The late reply has been dealt with once `isSending` is false. Checking for the field earlier
  // would miss one that this reply brings back.
  await vi.waitFor(() => expect(store.snapshot().opened?.isSending).toBe(false))
  expect(page.getByRole('textbox').query()).toBeNull()
})

test('an answer that has arrived never looks left over, though its word got lost', async () => {
  let now: object = { item: { ...item, id: 'lost' }, request: { question: '讲哪些事？', options: [] } }
  const store = await open(
    async () => now,
    async () => {
      // The answer did arrive, as the request is resolved, but the sender sees an error. Nobody
      // calls `readAgain` in this test, so the store has to find out by itself.
      now = { item: { ...item, id: 'lost', revision: 2, state: 'resolved' } }
      throw new Error('连接已断开')
    },
  )
  store.openRequest('mac', 'lost')
  await page.getByRole('textbox', { name: '补充回答' }).fill('装修的进度')
  const send = page.getByRole('button', { name: '提交回答' })
  await send.click({ trial: true })
  await send.click()
  await expect.element(page.getByText('这条请求已经结束，各端无需再回答。')).toBeVisible()
  expect(page.getByRole('textbox').query()).toBeNull()
})

test('a request that could not be read comes by itself once the line is back', async () => {
  const late = heldReply<object>()
  // The first read fails; the later ones share one reply that stays open until `late.give`.
  const get = vi.fn(() => late.reply).mockRejectedValueOnce(new Error('电脑端无响应'))
  const store = await open(get)
  store.openRequest('mac', '邮箱')
  const again = page.getByRole('button', { name: '重新读取' })
  await expect.element(again).toBeVisible()
  bringLineBack()
  // A second call shows that the new read has begun, though it has no reply yet.
  await vi.waitFor(() => expect(get.mock.calls.length).toBeGreaterThan(1))
  // Three frames give the page time to draw a change, so the next check proves that the button
  // stays while the read is under way.
  for (let frames = 0; frames < 3; frames++) await new Promise(requestAnimationFrame)
  await expect.element(again).toBeVisible()
  late.give(request('邮箱'))
  await expect.element(page.getByText('邮箱的密码')).toBeVisible()
})

test('an answer that fails after the inbox was closed is told all the same, by the name of what it was for, but to nobody else', async () => {
  const store = await open(async (_, id) => request(id))
  const answerAndClose = async (then = () => {}) => {
    store.openRequest('mac', '邮箱')
    await expect.element(page.getByText('邮箱的密码')).toBeVisible()
    // Not awaited here, so the sheet is closed and `then` has run before the failure is handled.
    // The failure comes from the default `answer` of `open`, which rejects.
    const answering = store.answer(store.snapshot().opened!.item!, { answer: { selected: [] } })
    store.sheet.clear()
    then()
    await answering
  }
  // The name that an item of the world `workspace` gets when it has no label, followed by at least
  // one character of the message.
  const told = page.getByText(/^助理会话: ./)
  // The silent case comes first: a notice left by the other one would still match `told`.
  await answerAndClose(endGeneration)
  expect(told.elements()).toEqual([])
  await answerAndClose()
  await expect.element(told).toBeVisible()
})
