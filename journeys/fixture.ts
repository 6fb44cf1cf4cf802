import { test as base, expect, type Locator, type Page } from '@playwright/test'
import { type Sandbox, startSandbox } from '../sandbox/server.ts'

interface Account {
  username: string
  password: string
}

interface Fixtures {
  /** What the app did wrong on the wire, for any account or none, fails the test at its end. */
  noFaults: undefined
  /** An account with computers of its own. */
  account: Account
  /** The app on that account's sign-in screen, on a phone that was never used. */
  app: Page
  /** The same, signed in with the password. */
  signedIn: Page
  /** Signs somebody in on a phone of their own. */
  onAnotherPhone: (account: Account) => Promise<Page>
}

/** Opens the app as on a phone that has turned down to put it on the home screen. */
async function openApp(page: Page, { url }: Sandbox) {
  await page.addInitScript(() => localStorage.setItem('tovra.a2hs.v1', '1'))
  await page.goto(url)
}

/** How many times faster than life the sandbox is, unless a journey slows it down to see what goes by. */
const speed = 4

export const test = base.extend<Fixtures, { sandbox: Sandbox }>({
  sandbox: [
    // biome-ignore lint/correctness/noEmptyPattern: the runner reads the names of the fixtures from it
    async ({}, use) => {
      const sandbox = await startSandbox({ app: 'dist', speed })
      await use(sandbox)
      await sandbox.close()
    },
    { scope: 'worker' },
  ],
  // Each worker has a sandbox of its own and plays one journey after the other.
  noFaults: [
    async ({ sandbox }, use) => {
      sandbox.world.faults.clear()
      sandbox.world.clock.speed = speed
      await use(undefined)
      expect(sandbox.faults()).toEqual([])
    },
    { auto: true },
  ],
  account: async ({ sandbox }, use) => {
    await use(sandbox.control({ action: 'account' }) as Account)
  },
  app: async ({ page, sandbox }, use) => {
    const refused: string[] = []
    page.on('console', (message) => {
      // What a small app tries is refused by its own policies, as it should be.
      const isGuests =
        message.location().url.includes('/app/miniapp-runtime/') ||
        /frame-src \S+\/app\/miniapp-runtime\//.test(message.text())
      if (message.text().includes('Content Security Policy') && !isGuests) refused.push(message.text())
    })
    await openApp(page, sandbox)
    await use(page)
    expect(refused).toEqual([])
  },
  signedIn: async ({ app, account }, use) => {
    await signIn(app, account)
    await use(app)
  },
  onAnotherPhone: async ({ browser, sandbox }, use) => {
    const pages: Page[] = []
    await use(async (account) => {
      const page = await browser.newPage()
      pages.push(page)
      await openApp(page, sandbox)
      await signIn(page, account)
      return page
    })
    for (const page of pages) await page.close()
  },
})

export { expect }

/** Ends a journey in WebKit, the engine of iPhones, before it comes to what the engine lacks on a computer. */
export async function endInWebKit(page: Page, lacking: string) {
  const engine = await page.evaluate(() => navigator.userAgent)
  test.skip(!engine.includes('Chrome'), `WebKit has no ${lacking} here`)
}

/** With `remember` the next start of the app brings the sign-in back. */
export async function signIn(page: Page, { username, password }: Account, { remember = false } = {}) {
  await page.getByRole('radio', { name: '账号密码' }).click()
  if (remember) await page.getByRole('checkbox', { name: /记住密码/ }).check()
  await page.getByLabel('账号', { exact: true }).fill(username)
  await page.getByLabel('密码', { exact: true }).fill(password)
  await page.getByRole('checkbox', { name: /我已阅读并同意/ }).check()
  await page.getByRole('button', { name: '登录并连接' }).click()
  await expect(page.getByRole('navigation')).toBeVisible()
}

/** Answers the question that comes before whatever is sent to an AI first. */
export const agreeToAi = (page: Page) =>
  page
    .getByRole('dialog', { name: '使用 AI 前请知悉' })
    .getByRole('button', { name: '同意', exact: true })
    .click()

/** Waits until the sign-in to be remembered rests in the browser's vault, where the next page finds it. */
export async function signInKept(page: Page) {
  const credentials = () =>
    page.evaluate(
      () =>
        new Promise<number>((resolve) => {
          const opening = indexedDB.open('tovra_credentials')
          opening.onsuccess = () => {
            const count = opening.result.transaction('credentials').objectStore('credentials').count()
            count.onsuccess = () => {
              opening.result.close()
              resolve(count.result)
            }
          }
        }),
    )
  await expect.poll(credentials).toBe(3)
}

export async function reloadSignedIn(page: Page) {
  await signInKept(page)
  await page.reload()
}

/** Keeps what the page asks for there waiting until the answer is called. */
export async function holdBack(page: Page, url: string | RegExp) {
  let release = () => {}
  const released = new Promise<void>((resolve) => {
    release = resolve
  })
  await page.route(url, async (route) => {
    await released
    await route.continue()
  })
  return release
}

/** Taps again until something shows: what has just moved takes no tap. */
export const tapUntil = (button: Locator, shown: Locator) =>
  expect(async () => {
    await button.click({ timeout: 1000 }).catch(() => {})
    await expect(shown).toBeVisible({ timeout: 3000 })
  }).toPass()

/** All that the page has stored, as one text. */
export const storedBy = (page: Page) =>
  page.evaluate(async () => {
    const answer = <Value>(request: IDBRequest<Value>) =>
      new Promise<Value>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result)
        request.onerror = () => reject(request.error)
      })
    const stored: unknown[] = [{ ...localStorage }, { ...sessionStorage }]
    for (const { name = '' } of await indexedDB.databases()) {
      const database = await answer(indexedDB.open(name))
      for (const store of database.objectStoreNames) {
        const rows = database.transaction(store).objectStore(store)
        stored.push(...(await Promise.all([answer(rows.getAllKeys()), answer(rows.getAll())])))
      }
      database.close()
    }
    return JSON.stringify(stored)
  })
