/*
 * Wraps a browser context, which holds the storage, around a page that can be replaced. The page
 * reports words through `witness` as they are typed, stored or about to be removed, and these sets
 * outlive it. Requests to the relay pass a route that can cut them or swallow their answers. After
 * `reload` or `kill` the caller has to sign in again.
 */
import type { Browser, BrowserContext, Page } from '@playwright/test'

export interface Account {
  username: string
  password: string
}

/** Addresses. */
interface Places {
  app: string
  relay: string
}

/** A phone that keeps its storage, whatever becomes of the app on it. */
export class Phone {
  readonly stored = new Set<string>()
  readonly removed = new Set<string>()
  /**
   * Words reported as typed. They aren't owed by the notebook until they are reported as stored or
   * a reload comes.
   */
  readonly #typed = new Set<string>()
  #until = { cut: 0, deaf: 0 }
  #isGone = false
  #page!: Page
  #starts = 0

  private constructor(
    private readonly context: BrowserContext,
    private readonly places: Places,
    private readonly account: Account,
    private readonly seed: number,
  ) {}

  static async open(browser: Browser, places: Places, account: Account, seed: number) {
    const phone = new Phone(await browser.newContext(), places, account, seed)
    // Both hooks belong to the context, so they are there before the first page loads and hold for
    // the pages that `kill` opens later.
    await phone.#listen()
    await phone.#start()
    await phone.signIn()
    return phone
  }

  ask = <Answer>(what: string, ...given: unknown[]) =>
    this.#page.evaluate(`user.${what}(...${JSON.stringify(given)})`) as Promise<Answer>

  signIn = async (opens = true) => {
    const { username, password } = this.account
    // Each start gets other chances: seed 1 gives 1001, then 2001, while a phone with seed 2 gives
    // 1002 and 2002.
    await this.ask('signIn', username, password, this.seed + 1000 * ++this.#starts)
    if (opens) await this.ask('open')
  }

  /** Nothing gets out, or no answer comes back. */
  disturb(how: 'cut' | 'deaf', ms: number) {
    this.#until[how] = Date.now() + ms
  }

  calm = () => {
    this.#until = { cut: 0, deaf: 0 }
  }

  /** What was under way when the app ended ended with it. */
  mayFail = (error: unknown) => {
    // Only errors that arrive during `reload` or `kill` are swallowed; any other still fails the
    // run.
    if (!this.#isGone) throw error
  }

  async reload() {
    this.#isGone = true
    this.calm()
    await this.#page.reload()
    await this.#page.waitForFunction('window.user')
    // A page that is loaded anew is expected to keep even what was only typed, so from here on
    // those words count as stored.
    for (const word of this.#typed) this.stored.add(word)
    this.#isGone = false
  }

  async kill() {
    this.#isGone = true
    this.calm()
    await this.#page.close()
    // A killed page owes only what it had reported as stored. Cleared after closing, and before
    // the new page can report anything.
    this.#typed.clear()
    await this.#start()
    this.#isGone = false
  }

  async settle() {
    const deadline = Date.now() + 60_000
    while (!(await this.ask<boolean>('settled'))) {
      if (Date.now() > deadline) throw new Error(`never settled: ${JSON.stringify(await this.ask('sync'))}`)
      await new Promise((resolve) => setTimeout(resolve, 300))
    }
  }

  async slow(rate: number) {
    // Throttling belongs to a page, and `kill` replaces the page, so the session is made for the
    // present one.
    const session = await this.context.newCDPSession(this.#page)
    await session.send('Emulation.setCPUThrottlingRate', { rate })
  }

  close = () => this.context.close()

  async #start() {
    this.#page = await this.context.newPage()
    this.#page.on('pageerror', (error) => console.error(error.message))
    await this.#page.goto(this.places.app)
    await this.#page.waitForFunction('window.user')
  }

  async #listen() {
    const sets = { typed: this.#typed, stored: this.stored, removing: this.removed }
    await this.context.exposeFunction('witness', (kind: keyof typeof sets, words: string[]) => {
      for (const word of words) sets[kind].add(word)
    })
    await this.context.route(`${this.places.relay}/**`, async (route) => {
      // `cut` wins when both are on. With `deaf` the relay receives the request and acts on it,
      // but the page sees a failure.
      if (Date.now() < this.#until.cut) return route.abort()
      if (Date.now() >= this.#until.deaf) return route.continue()
      await route.fetch().catch(() => {})
      await route.abort()
    })
  }
}
