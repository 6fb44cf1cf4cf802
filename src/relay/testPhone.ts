import { afterAll, afterEach, beforeAll, expect, vi } from 'vitest'
import { WebSocket } from 'ws'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { Controller } from './controller.ts'
import { MultiNodeController } from './multiNodeController.ts'

type Account = Record<string, string>
type Region = 'cn' | 'intl'

interface Sandbox {
  url: string
  control(order: object): unknown
  faults(): unknown
  world: { faults: { clear(): void } }
  close(): unknown
}

/**
 * A sandbox for the tests of one file, and a phone for everybody who signs in to it.
 * After each test the phones are closed, and whatever the sandbox refused fails that test.
 */
export function testPhone<Started extends Sandbox>(
  startSandbox: (options: { speed: number }) => Promise<Started>,
  { speed = 50 } = {},
) {
  let sandbox: Started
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

  const address = (region: Region = 'cn') => `wss://${region}.relay.invalid:6868`

  const newAccount = () => sandbox.control({ action: 'account' }) as Account

  /** Somebody signs in on a phone that is there already. */
  async function enter(
    ctl: Controller | MultiNodeController,
    { username = '', password = '' }: Account,
    region?: Region,
  ) {
    open.add(ctl)
    const { token } = await ctl.login(address(region), username, password, false)
    await ctl.connect(address(region), token!, username, password, `m-test-${++phones}`)
    const links = ctl instanceof Controller ? [ctl] : ctl.all()
    await vi.waitFor(() => expect(links.every(({ status }) => status === 'online')).toBe(true))
  }

  /** Somebody signs in on a phone of their own. */
  async function signIn(account = newAccount(), region?: Region) {
    const ctl = new MultiNodeController({ WebSocket: SandboxSocket }, memoryKeyValue())
    await enter(ctl, account, region)
    return ctl
  }

  return {
    get sandbox() {
      return sandbox
    },
    WebSocket: SandboxSocket,
    address,
    newAccount,
    enter,
    signIn,
  }
}
