/*
 * Drives the mini-app centre in a browser page, with the relay replaced by the fake that
 * `testCentre` makes. The tests change that relay by hand, act through roles and visible texts,
 * and then check the page, the requests or the `centre` object. That object lives outside React,
 * so it keeps its state when the page is taken down and put up again. Each `open` makes a new one,
 * so no test sees what another has left in it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { Interpreter } from '#voice/interpret/Interpreter.ts'
import { createInterpreterClient } from '#voice/interpret/service/InterpreterClient.ts'
import type { MiniAppListing } from '../records/listing.ts'
import { MiniAppCenter } from './MiniAppCenter.tsx'
import { testCentre } from './testCentre.ts'

// The spies on the clipboard and on `document` sit on objects that outlive a test, so they have to
// be taken off again.
afterEach(() => {
  vi.restoreAllMocks()
})

/**
 * `screen` is handed back too, so that a test can render something else and then the same element
 * over the same `centre`. Names given as strings must match in full: `添加 App 1` doesn't find `添加
 * App 10`.
 */
async function open(more: Parameters<typeof testCentre>[0] = {}) {
  const opened = testCentre(more)
  const { centre, ctl } = opened
  const interpreter = new Interpreter(createInterpreterClient(ctl as never, async () => ({ stop() {} })))
  const onOpen = vi.fn<(app: MiniAppListing) => void>()
  const screen = (
    <div style={{ height: '100vh' }}>
      <MiniAppCenter centre={centre} interpreter={interpreter} onOpen={onOpen} onClose={() => {}} />
    </div>
  )
  const page = await render(screen)
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  return { ...opened, button, onOpen, page, screen }
}

test('a search finds each app once, wherever it stands, and leads back to the tab', async () => {
  const { button, centre, onOpen, page, relay } = await open({ names: ['Tea', 'Teapot', 'Team', 'Chess'] })
  relay.authored = ['app-Tea', 'app-Team']
  relay.apps = relay.apps.map((app) => ({ ...app, favorite: app.name !== 'Chess' }))
  await page.getByRole('radio', { name: '我的' }).click()
  // The fake compares names with the query just as it gets it, so the leading space must be gone
  // by then, or no name would match.
  await page.getByRole('searchbox').fill(' tea')
  await expect.element(button('已添加 Teapot')).toBeVisible()
  await expect.element(button('开发者凭据 Team')).toBeVisible()
  // Tea, Teapot and Team match. All three are in the store and among the favourites, and two are
  // authored as well, so three buttons mean one row for each.
  expect(page.getByRole('button', { name: /(已添加|凭据) / }).elements()).toHaveLength(3)
  expect(page.container.querySelector('input:checked')).toBeNull()

  await page.getByRole('searchbox').fill('nothing')
  await expect.element(page.getByText('没有找到匹配的小程序')).toBeVisible()
  // This word is in the tool's `keywords` alone, not in its title or description.
  await page.getByRole('searchbox').fill('翻译机')
  await expect.element(button(/^同声传译/)).toBeVisible()
  await button('取消').click()
  await expect.element(page.getByRole('radio', { name: '我的' })).toBeChecked()
  await button('Tea').first().click()
  expect(onOpen.mock.lastCall?.[0]).toMatchObject({ id: 'app-Tea', favorite: true })
  // False means that the centre has no step left to undo, on which `MiniApps.back` closes the
  // floor.
  expect(centre.back()).toBe(false)
})

test('the place in a list is found again after an app has run, and each tab begins at its top', async () => {
  const names = Array.from({ length: 24 }, (_, index) => `App ${index}`)
  const { button, centre, page, screen } = await open({ names })
  await page.getByRole('radio', { name: '发现' }).click()
  // A page holds two apps, so nine calls of `more` bring the list from 2 to 20. Each waits for the
  // last row so far: App 1, App 3 and so on up to App 17.
  for (let shown = 2; shown < 20; shown += 2) {
    await expect.element(button(`添加 App ${shown - 1}`)).toBeInTheDocument()
    await centre.directory.more()
  }
  const scroller = () => page.container.firstElementChild!.firstElementChild!
  await expect.element(button('添加 App 19')).toBeInTheDocument()
  scroller().scrollTop = 700
  // The scroll event comes after the assignment, so the kept position has to be polled for.
  await expect.poll(() => centre.topOf('discover directory')).toBe(700)
  // This takes the centre off the page altogether. The scroller that comes back is a new element
  // and must get its 700 from `centre`.
  await page.rerender(<p>An app runs</p>)
  await page.rerender(screen)
  expect(scroller().scrollTop).toBe(700)
  await page.getByRole('radio', { name: '首页' }).click()
  await page.getByRole('radio', { name: '发现' }).click()
  expect(scroller().scrollTop).toBe(0)
})

test('one outage is told once, and an app that was not added can be added later', async () => {
  const { button, page, relay, restoreLink } = await open()
  await page.getByRole('radio', { name: '发现' }).click()
  await expect.element(button('添加 Tea')).toBeVisible()
  // A plain `Error` isn't a `MiniAppError`, so `centreErrorText` falls back on its general text.
  relay.refusal = new Error('no line')
  await button('添加 Tea').click()
  const trouble = page.getByText('暂时无法获取小程序，请稍后重试。')
  await expect.element(trouble).toBeVisible()
  await page.getByRole('radio', { name: '我的' }).click()
  await expect.element(trouble).toBeVisible()
  expect(trouble.elements()).toHaveLength(1)

  relay.refusal = undefined
  // No button is pressed here: the restored link alone must make the list load again. The refused
  // request changed nothing, so Tea is no favourite and the list is empty.
  restoreLink()
  await expect.element(page.getByText('还没有收藏的小程序')).toBeVisible()
  await expect.element(trouble).not.toBeInTheDocument()
})

test('an open tool takes the place of the lists, and of the handle that would push them away', async () => {
  const { button, centre, page } = await open()
  await button(/^同声传译/).click()
  await expect.element(button('返回小程序')).toBeVisible()
  expect(page.container.querySelector('[data-floor-grip]')).toBeNull()
  expect(centre.back()).toBe(true)
  await expect.element(button(/^同声传译/)).toHaveFocus()
})

test('an author sees, copies and changes the secret of an app, and never one that may be dead', async () => {
  const { button, centre, page, relay } = await open()
  relay.secret = 's'.repeat(40)
  relay.authored = ['app-Tea']
  await page.getByRole('radio', { name: '我的' }).click()
  await button('开发者凭据 Tea').click()
  const dialog = page.getByRole('dialog', { name: '开发者凭据' })
  // Forty characters are shown as 32 dots, so the mask doesn't give the length away.
  await expect.element(dialog.getByText('•'.repeat(32), { exact: true })).toBeVisible()

  // Both ways of copying are made to fail, which leaves showing the secret in full, to be copied
  // by hand.
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('not allowed'))
  vi.spyOn(document, 'execCommand').mockReturnValue(false)
  await button('复制').click()
  await expect.element(page.getByText('复制失败')).toBeVisible()
  await expect.element(page.getByText(relay.secret)).toBeVisible()

  const old = relay.secret
  await button('更换密钥').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '取消' }).click()
  expect(relay.asked).not.toContain('rotate')
  await button('更换密钥').click()
  // Without an answer it can't be known whether the relay has changed the secret, so the old one
  // must go from sight. The fake refuses before it makes a new one, hence `old` is right again
  // once the refusal is lifted.
  relay.refusal = new Error('no answer')
  await button('确认更换').click()
  await expect.element(page.getByText('操作失败，请重试。')).toBeVisible()
  await expect.element(page.getByText(old)).not.toBeInTheDocument()
  relay.refusal = undefined
  await button('重试').click()
  await expect.element(page.getByText(old)).toBeVisible()
  centre.back()
  await expect.element(dialog).not.toBeInTheDocument()
})
