/*
 * Renders the directory in a real browser against a fake relay and checks what the user reads when
 * something is missing: the roster, a computer, a colleague or the answer to a change. Each test
 * opens the directory with a table of replies, may then change that table, and tells the page to
 * read again, by a button or as news from the relay.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { CloudHosts } from '#hosts/cloud/CloudHosts.ts'
import { setLocale } from '#i18n/locale.ts'
import { testReach } from '#relay/hosts/testReach.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { testRelay } from '#relay/testRelay.ts'
import { ColleagueDirectory } from './ColleagueDirectory.tsx'

// The tests look for Chinese texts, so the language mustn't depend on the browser.
setLocale('zh')
afterEach(() => void vi.unstubAllGlobals())

/**
 * Takes the replies by method and path, where a number is a failing status. What is given in more
 * goes in last and so overrules the defaults, such as the empty list of hosts.
 */
async function open(replies: Parameters<typeof testRelay>[1], more: object = {}) {
  const relay = testRelay('ann', replies)
  const ctl = {
    ...testReach('ann').ctl,
    ...relay.ctl,
    hosts: [],
    moduleHosts: [],
    regions: () => [],
    watchHost: () => () => {},
    ...more,
  }
  // Made once outside snapshot: useSyncExternalStore compares snapshots by identity, and a new
  // object on each call would make it render without end.
  const none = { hosts: [], isKnown: true }
  const clouds = { subscribe: () => () => {}, snapshot: () => none } as unknown as CloudHosts
  const directory = { ctl: ctl as unknown as MultiNodeController, clouds, active: true, onOpen: () => {} }
  await render(<ColleagueDirectory {...directory} />)
  return relay
}

test('a roster that can’t be read isn’t taken for an empty one', async () => {
  const relay = await open({ 'GET /app/colleagues': 500 })
  await expect.element(page.getByText(/暂时读不到名册/)).toBeVisible()
  // The replies are looked up at the time of the request, so the retry below gets the new one.
  relay.replies['GET /app/colleagues'] = { colleagues: [] }
  await page.getByRole('button', { name: '重试' }).click()
  await expect.element(page.getByText(/还没有 AI 同事/)).toBeVisible()
})

// The computer is listed as off in both cases. It is blamed by name only while the user's own link
// works; without that link, the list of computers itself is what can't be relied on.
test.each([
  ['online', /书房 现在没开机/],
  ['offline', /读不到账号下的电脑列表/],
])('whoever is %s themselves reads of a computer that isn’t there: %s', async (status, text) => {
  const colleagues = [{ id: 'c', name: '小满', hostId: 'mac', sessionId: 's' }]
  const hosts = [{ device: 'mac', name: '书房', online: false }]
  await open({ 'GET /app/colleagues': { colleagues } }, { hosts, status })
  await page.getByRole('button', { name: '小满' }).first().click()
  await expect.element(page.getByText(text)).toBeVisible()
})

test('colleagues of one name are told apart by their computers', async () => {
  // Two share a name and the third has his own, so only the first two get their computer in front
  // of the job title.
  const names = { mac: '小满', pc: '小满', server: 'Leo' }
  const colleagues = Object.entries(names).map(([id, name]) => ({ id, name, title: '文案', hostId: id }))
  const hosts = Object.keys(names).map((device) => ({ device, name: device, online: true }))
  await open({ 'GET /app/colleagues': { colleagues } }, { hosts })
  // Without exact, the bare title would also match the two longer lines.
  for (const line of ['mac · 文案', 'pc · 文案', '文案'])
    await expect.element(page.getByText(line, { exact: true })).toBeVisible()
})

test('a colleague’s sheet goes with them, and doesn’t come back with them', async () => {
  const roster = { colleagues: [{ id: 'c', name: '小满', hostId: 'mac', sessionId: 's' }] }
  const relay = await open({ 'GET /app/colleagues': roster })
  const row = page.getByRole('button', { name: '同事操作' })
  await row.click()
  await expect.element(page.getByRole('dialog')).toBeVisible()
  const tell = (colleagues: object) => {
    relay.replies['GET /app/colleagues'] = colleagues
    relay.tellColleagues()
  }
  // The colleague leaves the roster while their sheet is open, then returns with the same id,
  // which is what could bring the sheet back.
  tell({ colleagues: [] })
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  tell(roster)
  await expect.element(row).toBeVisible()
  // Comes after the row is visible, since query doesn't wait: asked sooner, it would find no sheet
  // simply because the colleague wasn't back yet.
  expect(page.getByRole('dialog').query()).toBeNull()
})

// At first the roster still shows no pin, so the failure stands. Once it shows pinnedAt, the
// change turns out to have been made and the notice goes without a tap.
test('a change whose answer got lost has failed only as long as nobody sees it', async () => {
  const colleague = { id: 'c', name: '小满', hostId: 'mac', sessionId: 's' }
  const relay = await open({
    'GET /app/colleagues': { colleagues: [colleague] },
    'PATCH /app/colleagues/c': 500,
  })
  await page.getByRole('button', { name: '同事操作' }).click()
  await page.getByRole('button', { name: '置顶' }).click()
  const failure = page.getByText(/^置顶没成功/)
  await expect.element(failure).toBeVisible()
  relay.replies['GET /app/colleagues'] = { colleagues: [{ ...colleague, pinnedAt: 5 }] }
  relay.tellColleagues()
  await expect.element(failure).not.toBeInTheDocument()
})
