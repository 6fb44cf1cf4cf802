import { expect, vi } from 'vitest'
import { commands } from 'vitest/browser'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { relayNodes } from '#relay/http/relayNodes.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'

/** The line between this page and the sandbox. While it is held, whatever is asked for waits. */
export class HeldLine {
  #release: (() => void) | undefined
  #waiting: Promise<void> | undefined
  #isRefused = false
  /** What has been asked for since the line was held. */
  asked: string[] = []
  /** How many requests have no answer yet. */
  open = 0
  /** Neither the relay nor a computer gives an answer. */
  isDown = false
  /** Told whatever the relay gets to read. */
  onSent: (body: unknown) => void = () => {}

  readonly #reachRelay: () => Promise<unknown>

  constructor(readonly relay: string) {
    const { fetch } = globalThis
    this.#reachRelay = () => fetch(`${relay}/sandbox/faults?account=nobody`)
    globalThis.fetch = async (input, init) => {
      const send = () => {
        this.onSent(init?.body)
        const answer = fetch(input instanceof Request ? input : this.find(String(input)), init)
        this.open++
        const isOver = () => this.open--
        void answer.then(isOver, isOver)
        return answer
      }
      const { method = 'GET' } = init ?? {}
      const isOurs = await this.pass(`${method} ${input}`)
      if (this.isDown) throw new TypeError('Failed to fetch')
      return method !== 'GET' && !isOurs ? new Response('{"error":"不行"}', { status: 400 }) : send()
    }
  }

  /** Here the relay's regions have the address of the page, which is the test runner's. */
  find = (address: string) => address.replace(`${location.host}/`, `${new URL(this.relay).host}/`)

  /** Something is asked for. */
  note(request: string) {
    if (this.#waiting) this.asked.push(request)
  }

  /** Waits while the line is held. The answer tells whether what writes may go on to the relay, or is refused. */
  async pass(request?: string) {
    if (request) this.note(request)
    await this.#waiting
    return !this.#isRefused
  }

  hold() {
    this.asked = []
    this.#waiting = new Promise((resolve) => {
      this.#release = resolve
    })
  }

  /** Settles once the answers are there, and drawn. */
  async rests() {
    for (let quiet = 0; quiet < 3; quiet = this.open > 0 ? 0 : quiet + 1) {
      // However busy the machine is: the relay answers in turn, and code that is being fetched comes as well.
      await this.#reachRelay()
      await vi.dynamicImportSettled()
      await new Promise((resolve) => setTimeout(resolve, 50))
    }
  }

  /** What waits goes its way; or whatever writes is refused, until the line is let go anew. */
  letGo({ refused = false } = {}) {
    this.#isRefused = refused
    this.#waiting = undefined
    this.#release?.()
  }
}

/** Somebody signs in to the sandbox on this page. */
export async function signInHere() {
  const line = new HeldLine(await commands.sandboxUrl())
  class HeldSocket extends WebSocket {
    constructor(address: string | URL) {
      super(line.find(String(address)))
    }

    override send = (data: Parameters<WebSocket['send']>[0]) => {
      line.onSent(data)
      // The heartbeat of the link asks for nothing.
      if (data === '{"t":"ping"}') super.send(data)
      // What goes to a computer was noted by its name: here nobody can read it any more.
      else
        void line.pass(/"t":"to-host"/.test(String(data)) ? undefined : 'frame').then(() => super.send(data))
    }
  }
  // Calls and the interpreter open lines of their own.
  globalThis.WebSocket = HeldSocket
  const control = async (action: string, fields: object = {}): Promise<Record<string, string>> => {
    const body = JSON.stringify({ action, ...fields })
    const headers = { 'content-type': 'application/json' }
    const reply = await fetch(`${line.relay}/sandbox/control`, { method: 'POST', body, headers })
    if (!reply.ok) throw new Error(await reply.text())
    return reply.json()
  }
  const { username = '', password = '' } = await control('account')
  const ctl = new MultiNodeController({ WebSocket: HeldSocket }, memoryKeyValue())
  const { ws } = relayNodes[0]!
  const { token } = await ctl.login(ws, username, password, false)
  await ctl.connect(ws, token!, username, password, 'm-page')
  await vi.waitFor(() => expect(ctl.all().every(({ status }) => status === 'online')).toBe(true))
  for (const relay of ctl.all()) {
    const { command } = relay
    const value: typeof command = (method, ...rest) => {
      line.note(method)
      return command.call(relay, method, ...rest)
    }
    Object.defineProperty(relay, 'command', { value })
  }
  const { command } = ctl
  ctl.command = async (...order) => {
    if (line.isDown) throw new Error('电脑端无响应')
    return command.apply(ctl, order)
  }
  return {
    ctl,
    control,
    line,
    password,
    order: (action: string, fields: object = {}) => control(action, { account: username, ...fields }),
    faults: async () => (await fetch(`${line.relay}/sandbox/faults?account=${username}`)).json(),
  }
}

export type Here = Awaited<ReturnType<typeof signInHere>>
