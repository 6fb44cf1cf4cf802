import { WebSocket } from 'ws'
import { type Sealed, seal, unseal } from './core/cipher.ts'
import type { Frame } from './relay/phone.ts'
import type { RegionId } from './relay/relay.ts'
import type { Sandbox } from './server.ts'
import { request } from './testRequest.ts'

type Message = Record<string, unknown>

/** A phone as the sandbox's own tests need it: signs in, opens a socket and talks to computers. */
export class TestPhone {
  readonly frames: Frame[] = []
  readonly #waiting = new Set<() => void>()
  readonly #messages: HostMessage[] = []
  #read = 0
  #commands = 0
  isClosed = false

  private constructor(
    private readonly socket: WebSocket,
    private readonly key: Buffer,
  ) {
    socket.on('message', (data) => {
      this.frames.push(JSON.parse(String(data)))
      this.#wake()
    })
    socket.on('close', () => {
      this.isClosed = true
      this.#wake()
    })
  }

  /** With an account of its own unless one is given. */
  static async connect({ url, control }: Sandbox, given?: Credentials, region: RegionId = 'cn') {
    const account = given ?? (control({ action: 'account' }) as Credentials)
    const { token } = (await request(url, 'POST', `/${region}/login`, account)).body
    const headers = { authorization: `Bearer ${token}` }
    const { key } = (await request(url, 'GET', `/${region}/account/e2e-key`, undefined, headers)).body
    const phone = TestPhone.open(url, String(token), Buffer.from(key, 'base64'), region)
    await phone.until(() => phone.frames.length >= 2)
    return Object.assign(phone, {
      account: account.username,
      password: account.password,
      token: String(token),
      headers,
      /** Asks the relay's HTTP API: `phone.ask('POST', '/app/im/read', { conv, seq })`. */
      ask: (method: string, path: string, body?: object, more?: Record<string, string>) =>
        request(url, method, path, body, { ...headers, ...more }),
    })
  }

  static open(url: string, token: string, key: Buffer = Buffer.alloc(32), region: RegionId = 'cn') {
    const query = `token=${encodeURIComponent(token)}&role=controller&device=m-test`
    return new TestPhone(new WebSocket(`${url.replace('http', 'ws')}/${region}/?${query}`), key)
  }

  #wake() {
    for (const wake of this.#waiting) wake()
  }

  /** Waits for what a test looks forward to; the test's own time limit ends a wait in vain. */
  until(holds: () => boolean) {
    return new Promise<void>((resolve) => {
      const look = () => {
        if (!holds()) return
        this.#waiting.delete(look)
        resolve()
      }
      this.#waiting.add(look)
      look()
    })
  }

  async next(type: string) {
    const seen = this.frames.length
    const find = () => this.frames.slice(seen).find(({ t }) => t === type)
    await this.until(() => find() !== undefined)
    return find()!
  }

  send(frame: Frame) {
    this.socket.send(JSON.stringify(frame))
  }

  /** Everything that computers said so far. */
  get messages(): readonly HostMessage[] {
    for (const frame of this.frames.slice(this.#read))
      if (frame.t === 'from-host')
        this.#messages.push({ host: String(frame.host), ...unseal(this.key, String(frame.payload)) })
    this.#read = this.frames.length
    return this.#messages
  }

  /** Sends a command and waits for its end. `events` fills while it runs. */
  async command(method: string, params: Message = {}, { host = 'pc-studio', bytes }: CommandOptions = {}) {
    const id = `c-m-test-${Date.now().toString(36)}-${++this.#commands}`
    const message = { id, method, params }
    this.send({ t: 'to-host', host, payload: seal(this.key, { message, ...(bytes && { bytes }) }) })
    const answers = () => this.messages.filter((answer) => answer.message.id === id)
    const isEnd = ({ message }: { message: Message }) => 'ok' in message || 'done' in message
    await this.until(() => answers().some(isEnd))
    const end = answers().find(isEnd)!
    const events = answers().flatMap(({ message }) => ('event' in message ? [message.event as Message] : []))
    if (end.message.ok === false) throw new Error(String(end.message.error))
    return { result: end.message.result as never, events, bytes: end.bytes }
  }

  /** The events of the notices with this id, in their order. */
  notices(id: string) {
    return this.messages
      .filter(({ message }) => message.id === id)
      .map(({ message }) => message.event as Message)
  }

  close() {
    this.socket.close()
  }
}

interface HostMessage extends Sealed {
  host: string
}

interface CommandOptions {
  host?: string
  bytes?: Uint8Array
}

export interface Credentials {
  username: string
  password: string
}
