import type { CDPSession, Page } from '@playwright/test'
import type { Sandbox } from '../sandbox/server.ts'
import { endInWebKit, expect } from './fixture.ts'

type Place = readonly [x: number, y: number]

/** What the sandbox tells of a computer that phones work on. */
interface Screen {
  text: string
  held: (string | number)[]
  pointer: { x: number; y: number }
  clicks: { x: number; y: number; button: number }[]
  scrolled: { x: number; y: number }
  shortcut: string
  sessions: { displayId: string; quality: string; frameRate: number; isConnected: boolean }[]
}

/** The Mac of an account as the phone shows it, and fingers that work on it. */
export class RemoteDesktop {
  readonly #target
  #devTools: Promise<CDPSession> | undefined

  constructor(
    readonly page: Page,
    private readonly sandbox: Sandbox,
    username: string,
  ) {
    this.#target = { account: username, device: 'pc-studio' }
  }

  async open() {
    await endInWebKit(this.page, 'direct connections')
    await this.page.getByRole('button', { name: '电脑操作 · Studio Mac' }).click()
    await this.page.getByRole('menuitem', { name: '远程桌面' }).click()
    await this.expectConnected()
    return this
  }

  async expectConnected() {
    await expect(this.page.getByText(/^\d+ ms$/)).toBeVisible()
    await expect(this.button('左键')).toBeEnabled()
  }

  /** From now on; the answer waits for a text that may stand there for a moment only. */
  async listenFor(text: string) {
    const heard = await this.page.evaluateHandle((text) => {
      const shown = new Promise<void>((resolve) => {
        const look = () => document.body.textContent.includes(text) && resolve()
        new MutationObserver(look).observe(document.body, {
          subtree: true,
          childList: true,
          characterData: true,
        })
      })
      return { shown }
    }, text)
    return () => heard.evaluate(({ shown }) => shown)
  }

  button = (name: string | RegExp) => this.page.getByRole('button', { name, exact: true })

  /** What became of it on the computer. */
  screen = () => this.sandbox.control({ action: 'remoteScreen', ...this.#target }) as Screen

  order = (action: string, fields: object) => this.sandbox.control({ action, ...this.#target, ...fields })

  async expectScreen(expected: Partial<Screen>) {
    await expect.poll(this.screen).toMatchObject(expected)
  }

  /** Fingers land one after another, and stay. */
  press = (...places: Place[]) =>
    Promise.all(places.map((_, at) => this.#touch('touchStart', places.slice(0, at + 1))))

  /** They are up again at once, however long the page takes to notice. */
  tap = (...places: Place[]) => Promise.all([this.press(...places), this.lift()])

  /** Those that are down go elsewhere. */
  slide = (...places: Place[]) => this.#touch('touchMove', places)

  lift = () => this.#touch('touchEnd', [])

  async #touch(type: 'touchStart' | 'touchMove' | 'touchEnd', places: readonly Place[]) {
    const touchPoints = places.map(([x, y], id) => ({ x, y, id }))
    this.#devTools ??= this.page.context().newCDPSession(this.page)
    await (await this.#devTools).send('Input.dispatchTouchEvent', { type, touchPoints })
  }
}
