import { afterAll, afterEach, beforeAll, expect, vi } from 'vitest'
import { WebSocket } from 'ws'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { type Sandbox, startSandbox } from '../../sandbox/server.ts'
import { Controller } from './controller.ts'
import { MultiNodeController } from './multiNodeController.ts'

type Account = Record<string, string>
type Region = 'cn' | 'intl'

/**
 * A sandbox for the tests of one file, and a phone for everybody who signs in to it.
 * After each test the phones are closed, and whatever the sandbox refused fails that test.
 */
export function testPhone({ speed = 50 } = {}) {
  let sandbox: Sandbox
  let phones = 0
  const open = new Set<Controller | MultiNodeController>()

  /** The relay's regions are those of the sandbox. */
  const inSandbox = (address: string) =>
    address.replace(
      /^(ws|http)s?:\/\/(cn|intl)\.relay\.invalid(:\d+)?/,
      (_, scheme, region) => `${sandbox.url.replace('http', scheme)}/${region}`,
    )

  class SandboxSocket extends WebSocket {
    constructor(address: string) {
      super(inSandbox(address))
      // In Node an error that nobody hears ends the process.
      this.on('error', () => {})
    }
  }

  beforeAll(async () => {
    vi.spyOn(console, 'info').mockImplementation(() => {})
    sandbox = await startSandbox({ speed })
    const { fetch } = globalThis
    vi.stubGlobal('fetch', (input: string | URL | Request, init?: RequestInit) =>
      fetch(typeof input === 'string' ? inSandbox(input) : input, init),
    )
  })

  afterEach(() => {
    for (const ctl of open) ctl.close()
    open.clear()
    const faults = sandbox.faults()
    sandbox.world.faults.clear()
    expect(faults).toEqual([])
  })

  afterAll(() => sandbox.close())

  const phone = {
    WebSocket: SandboxSocket,

    get sandbox() {
      return sandbox
    },

    address: (region: Region = 'cn') => `wss://${region}.relay.invalid:6868`,

    newAccount: () => sandbox.control({ action: 'account' }) as Account,

    /** Somebody signs in on a phone of their own. */
    async signIn(account = phone.newAccount(), region?: Region) {
      const ctl = new MultiNodeController({ WebSocket: SandboxSocket }, memoryKeyValue())
      await phone.enter(ctl, account, region)
      return ctl
    },

    /** Somebody signs in on a phone that is there already. */
    async enter(
      ctl: Controller | MultiNodeController,
      { username = '', password = '' }: Account,
      region?: Region,
    ) {
      open.add(ctl)
      const address = phone.address(region)
      const { token } = await ctl.login(address, username, password, false)
      await ctl.connect(address, token!, username, password, `m-test-${++phones}`)
      const links = ctl instanceof Controller ? [ctl] : ctl.all()
      await vi.waitFor(() => expect(links.every(({ status }) => status === 'online')).toBe(true))
    },
  }
  return phone
}
