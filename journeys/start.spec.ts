import type { Page } from '@playwright/test'
import { expect, test } from './fixture.ts'

const panel = (page: Page) => page.getByRole('alert').filter({ hasText: '应用页面未能加载' })
const entry = (url: URL) => /\/assets\/index-[^/]+\.js$/.test(url.pathname)

const grounds = (page: Page) =>
  page.evaluate(() => ({
    theme: document.documentElement.dataset.theme,
    ground: getComputedStyle(document.documentElement).backgroundColor,
    bar: document.querySelector('meta[name="theme-color"]')?.getAttribute('content'),
    stored: localStorage.getItem('tovra.theme'),
  }))

const lark = { theme: 'lark', ground: 'rgb(242, 243, 245)', bar: '#f2f3f5' }

for (const [stored, shown] of [
  ['dark', { theme: 'dark', ground: 'rgb(26, 23, 20)', bar: '#1a1714', stored: 'dark' }],
  ['qq-classic', { ...lark, stored: 'lark' }],
  ['toString', { ...lark, stored: 'toString' }],
] as const) {
  test(`a page with the stored theme "${stored}" has its colours before the app arrives`, async ({
    page,
    sandbox,
  }) => {
    await page.addInitScript((theme) => localStorage.setItem('tovra.theme', theme), stored)
    await page.route(/\/assets\//, () => {})
    await page.goto(sandbox.url, { waitUntil: 'commit' })
    await expect.poll(() => grounds(page)).toEqual(shown)
    await expect(panel(page)).toBeHidden()
  })
}

test('an app that can not be loaded offers to load the page again', async ({ page, sandbox }) => {
  const errors: string[] = []
  page.on('console', (message) => errors.push(message.text()))
  await page.route(entry, (route) => route.abort())
  await page.goto(sandbox.url)
  await expect(panel(page)).toBeVisible()
  expect(errors).toContain('[mobile-boot] entry-load-failed')

  await page.unroute(entry)
  await page.getByRole('button', { name: '重新加载页面' }).click()
  await expect(page.getByRole('radio', { name: '账号密码' })).toBeVisible()
  await expect(panel(page)).toBeHidden()
})

test('other things that fail to load are passed over', async ({ page, sandbox }) => {
  await page.route(/native-window\.css|icon/, (route) => route.abort())
  await page.goto(sandbox.url)
  await page.evaluate(async () => {
    const script = Object.assign(document.createElement('script'), { type: 'module', src: './missing.js' })
    await new Promise((resolve) => {
      script.onerror = resolve
      document.head.append(script)
    })
  })
  await expect(panel(page)).toBeHidden()
  await expect(page.getByRole('radio', { name: '账号密码' })).toBeVisible()
})
