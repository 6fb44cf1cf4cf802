/*
 * Checks how the app starts and what it does when parts of it fail to arrive: colours before the
 * scripts, missing or replaced files, going back, and what is kept between starts. Most tests
 * intercept requests or change the page with an init script before it loads, so the order of these
 * calls matters. Two tests open no page and read the built files in `dist` instead, which must
 * exist by then. Those look for syntax that some iPhones can't handle.
 */
import { readdirSync, readFileSync } from 'node:fs'
import type { Page, Route } from '@playwright/test'
import { parseAst } from 'vite'
import { Conversation } from './Conversation.ts'
import { expect, signIn, signInKept, storedBy, tapUntil, test } from './fixture.ts'

const panel = (page: Page) => page.getByRole('alert').filter({ hasText: '应用页面未能加载' })
/**
 * Matches the script that starts the app, whatever hash its name carries, and leaves the other
 * assets alone.
 */
const entry = (url: URL) => /\/assets\/index-[^/]+\.js$/.test(url.pathname)

/**
 * Collects in one look what the page shows and stores, so that the parts compared belong to the
 * same moment.
 */
const grounds = (page: Page) =>
  page.locator('html').evaluate((html) => ({
    theme: html.dataset.theme,
    ground: getComputedStyle(html).backgroundColor,
    bar: document.querySelector('meta[name="theme-color"]')?.getAttribute('content'),
    stored: localStorage.getItem('tovra.theme'),
  }))

const lark = { theme: 'lark', ground: 'rgb(242, 243, 245)', bar: '#f2f3f5' }

// An old name is shown as lark and rewritten in the storage. `toString` is a name that plain
// objects inherit, so a careless lookup would find a function there; it must be treated as unknown
// and shown as lark.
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
    // The handler never answers, so scripts and styles stay pending and the colours can't come
    // from them.
    await page.route(/\/assets\//, () => {})
    // Waits for the first bytes only, because the load event can't be counted on while the assets
    // hang.
    await page.goto(sandbox.url, { waitUntil: 'commit' })
    await expect.poll(() => grounds(page)).toEqual(shown)
    await expect(page.locator('#boot-mark')).toBeInViewport()
    await expect(panel(page)).toBeHidden()
  })
}

test('a browser whose database never answers still shows the sign-in', async ({ page, sandbox }) => {
  await page.addInitScript(() => {
    // Listeners added to a request that opens a database are dropped, so its success or failure is
    // never heard.
    IDBOpenDBRequest.prototype.addEventListener = () => {}
  })
  await page.goto(sandbox.url)
  await expect(page.getByRole('radio', { name: '账号密码' })).toBeVisible()
})

// Neither the screen nor what it shares with others.
const myScripts = /\/assets\/(me|CardsPage|Switch)-[^/]+\.js$/
const signInToWifi = (route: Route) =>
  route.fulfill({ contentType: 'text/html', body: '<!doctype html><h1>Wi-Fi</h1>' })

// The second and third cases answer with success but the wrong content, so waiting for a failed
// request would not be enough to notice them.
for (const [trouble, screen, answer] of [
  ['can not be fetched', myScripts, (route: Route) => route.abort()],
  ['has a hotel’s sign-in in its place', myScripts, signInToWifi],
  ['has a hotel’s sign-in in place of its styles', /\/assets\/me-[^/]+\.css$/, signInToWifi],
] as const)
  test(`a screen that ${trouble} says so, and the others go on`, async ({ app, account }) => {
    await app.route(screen, answer)
    await signIn(app, account)
    const tab = (name: string) => app.getByRole('navigation').getByRole('button', { name })
    await tab('我的').click()
    await expect(app.getByText('页面暂时无法显示')).toBeVisible()
    // One broken screen must not take the navigation or the other screens with it.
    await tab('代码').click()
    await expect(app.getByRole('heading', { name: '我的工作空间' })).toBeVisible()

    await tab('我的').click()
    const retry = app.getByRole('button', { name: '重试' })
    await expect(retry).toBeVisible()
    await app.unroute(screen)
    // The app asks for its screens by itself, too, and may be quicker than the tap.
    await tapUntil(retry, app.getByRole('heading', { name: '我的', exact: true }))
  })

test('a page whose files are gone from the server since an update offers to load anew', async ({
  app,
  account,
  sandbox,
}) => {
  const screen = /\/assets\/me-[^/]+\.js$/
  await app.route(screen, (route) => route.fulfill({ status: 404 }))
  // The app's own look at the start page gets a newer script name, as after an update, while real
  // navigations get the true page. Otherwise the reload at the end would ask for `index-newer.js`,
  // which doesn't exist.
  await app.route(`${sandbox.url}/`, async (route) => {
    const reply = await route.fetch()
    const body = (await reply.text()).replace(/index-[^/]+\.js/, 'index-newer.js')
    await (route.request().isNavigationRequest() ? route.continue() : route.fulfill({ body }))
  })
  await signIn(app, account, { remember: true })
  await signInKept(app)
  const me = app.getByRole('navigation').getByRole('button', { name: '我的' })
  await me.click()
  await expect(app.getByText('应用已更新')).toBeVisible()
  await app.unroute(screen)
  // Meanwhile the app may have found it by itself.
  await tapUntil(
    app.getByRole('button', { name: '重新加载页面' }),
    app.getByRole('heading', { name: '我的', exact: true }),
  )
})

test('whoever starts the app to read finds no keyboard over the conversation', async ({ app, account }) => {
  await signIn(app, account, { remember: true })
  // Leaves the conversation open, so that the reload below starts in it.
  await new Conversation(app).open()
  await signInKept(app)
  // The browser takes each look of a test for a touch: the page tells by itself where the focus is.
  await app.addInitScript(() => {
    const tell = () => console.log(`focus in ${document.activeElement?.outerHTML.slice(0, 80)}`)
    const seen = new MutationObserver(() => {
      if (!document.querySelector('.agent-chat textarea')) return
      // One report is enough; without this each later change of the page would send one more.
      seen.disconnect()
      // Waits for the next frame and then one more turn, which gives the app time to move the
      // focus after the field has appeared.
      requestAnimationFrame(() => setTimeout(tell))
    })
    seen.observe(document, { childList: true, subtree: true })
  })
  // Listening starts before the reload, as the message may come before `reload` returns.
  const focus = app.waitForEvent('console', (message) => message.text().startsWith('focus in '))
  await app.reload()
  expect((await focus).text()).not.toContain('<textarea')
})

test('a first visit asks for few files', async ({ page, sandbox }) => {
  // Counts requests of every kind from the first one on, the page itself included.
  const asked: string[] = []
  page.on('request', (request) => asked.push(request.url()))
  // After its answer the app fetches ahead what follows the sign-in.
  await page.route('**/auth/login/config', () => {})
  await page.goto(sandbox.url)
  await expect(page.getByRole('radio', { name: '账号密码' })).toBeVisible()
  expect(asked.length).toBeLessThanOrEqual(15)
})

/**
 * Reads the scripts of the finished build, in subfolders too. `readdirSync` throws if there is no
 * `dist`.
 */
const builtFiles = () =>
  readdirSync('dist', { recursive: true, encoding: 'utf8' })
    .filter((name) => /\.m?js$/.test(name))
    .map((name) => ({ name, code: readFileSync(`dist/${name}`, 'utf8') }))

test('no file has the class syntax that an iPhone before iOS 16.4 can’t read', () => {
  const files = builtFiles()
  // Finds `static {` with or without the space; static fields and methods have no brace there and
  // pass.
  const unreadable = files.filter(({ code }) => /\bstatic\s*\{/.test(code))
  // The first part guards against an empty build, in which no file could be unreadable and the
  // test would pass for nothing.
  expect([files.length > 0, unreadable.map(({ name }) => name)]).toEqual([true, []])
})

test('no file waits at its top: iPhones hand out what needs it before that has run', () => {
  // Searches a syntax tree for an `await` outside functions. `const a = await b` counts, while
  // `async () => await b` doesn't, since nothing below a node with `Function` in its type is
  // visited. Arrays have no type and are simply searched through.
  const waits = (part: unknown): boolean => {
    if (typeof part !== 'object' || !part) return false
    const type = 'type' in part ? String(part.type) : ''
    return type === 'AwaitExpression' || (!type.includes('Function') && Object.values(part).some(waits))
  }
  // The quick look for the word spares parsing files that can't contain a wait.
  const files = builtFiles().filter(({ code }) => /\bawait\b/.test(code))
  const waiting = files.filter(({ code }) => waits(parseAst(code).body))
  expect([files.length > 0, waiting.map(({ name }) => name)]).toEqual([true, []])
})

test('what the browser had not written when the app was killed holds at the next start, the language too', async ({
  app,
  account,
  sandbox,
}) => {
  await signIn(app, account, { remember: true })
  await signInKept(app)
  const button = (name: string | RegExp) => app.getByRole('button', { name })
  await app.getByRole('navigation').getByRole('button', { name: '我的' }).click()
  await button(/^偏好设置/).click()
  await button(/^语言/).click()
  await button(/English/).click()
  // The choice has to reach the other store first, because `localStorage` is about to be emptied.
  await expect.poll(() => storedBy(app)).toContain('"key":"tovra.locale","value":"en"')
  // A picture from the same origin shares its storage but runs none of the app, so nothing can
  // write the values back while they are cleared.
  await app.goto(`${sandbox.url}/icon.svg`)
  await app.evaluate(() => localStorage.clear())
  await app.goto(sandbox.url)
  await expect(app.getByRole('navigation').getByRole('button', { name: 'Me' })).toBeVisible()
})

test('Back closes what is open, and leaves the page when nothing is', async ({ signedIn }) => {
  const tab = signedIn.getByRole('navigation').getByRole('button', { name: '我的' })
  const preferences = signedIn.getByRole('button', { name: /^偏好设置/ })
  const appearance = signedIn.getByRole('button', { name: /^外观/ })
  const sheet = signedIn.getByRole('dialog', { name: '外观' })
  const openSheet = async () => {
    await preferences.click()
    await appearance.click()
    await expect(sheet).toBeVisible()
  }
  await tab.click()
  await openSheet()
  // The second of two quick ones comes before the app knows of the first.
  await signedIn.evaluate(() => {
    history.back()
    // WebKit takes two in one go for one.
    setTimeout(() => history.back())
  })
  await expect(sheet).toBeHidden()
  // Two steps back must close two things: the sheet and the preferences under it.
  await expect(appearance).toBeHidden()
  await openSheet()
  // Now a single step closes the sheet, the next one the preferences.
  await signedIn.evaluate(() => history.back())
  await expect(sheet).toBeHidden()
  await signedIn.evaluate(() => history.back())
  await expect(tab).toBeVisible()
  await expect(preferences).toBeVisible()
  await signedIn.evaluate(() => history.back())
  // With nothing left open, the step leaves the app for the blank page the browser started from.
  await expect(signedIn).toHaveURL('about:blank')
})

test('an app that can not be loaded offers to load the page again', async ({ page, sandbox }) => {
  const errors: string[] = []
  // Registered before the page is opened, as the message is written during the failed start.
  page.on('console', (message) => errors.push(message.text()))
  await page.route(entry, (route) => route.abort())
  await page.goto(sandbox.url)
  await expect(panel(page)).toBeVisible()
  await expect.poll(() => errors).toContain('[mobile-boot] entry-load-failed')

  // The files can be had again, so the button has to bring the app up by itself.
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
    // Resolves when the script has failed, so the panel is looked for after the error and not
    // before it.
    await new Promise((resolve) => {
      script.onerror = resolve
      document.head.append(script)
    })
  })
  await expect(panel(page)).toBeHidden()
  await expect(page.getByRole('radio', { name: '账号密码' })).toBeVisible()
})
