import { ManualClock, settled } from '#platform/manualClock.ts'
import type { ControllerAdapters, RelaySocket } from './adapters.ts'
import { decryptMessage, encryptCommand, importE2eKey } from './socket/cipher.ts'
import type { HostMessage, HostRow, RelayFrame } from './socket/frames.ts'

type Listener = (event: { data: unknown }) => void

/** The phone's end of a socket that a test opens, feeds and cuts. */
export class ScriptedSocket implements RelaySocket {
  readyState = 0
  /** All but pings. */
  readonly sent: RelayFrame[] = []
  pings = 0
  readonly #listeners: Record<string, Listener[]> = {}

  constructor(readonly url: string) {}

  addEventListener(type: string, listener: Listener) {
    this.#listeners[type] = [...(this.#listeners[type] ?? []), listener]
  }

  send(text: string) {
    const frame: RelayFrame = JSON.parse(text)
    if (frame.t === 'ping') this.pings++
    else this.sent.push(frame)
  }

  open() {
    this.readyState = 1
    this.#tell('open')
  }

  /** As with a real socket, the end is told later. */
  close() {
    if (this.readyState >= 2) return
    this.readyState = 2
    queueMicrotask(() => this.cut())
  }

  cut() {
    if (this.readyState === 3) return
    this.readyState = 3
    this.#tell('close')
  }

  deliver(frame: object | string) {
    this.#tell('message', typeof frame === 'string' ? frame : JSON.stringify(frame))
  }

  #tell(type: string, data?: string) {
    for (const listener of this.#listeners[type] ?? []) listener({ data })
  }
}

interface SentCommand {
  host: string
  id: string
  method: string
  params: Record<string, unknown>
  bytes?: Uint8Array
}

export const computer = (device: string, row: Partial<HostRow> = {}): HostRow => ({
  device,
  name: device,
  online: true,
  version: '3.1.0',
  ...row,
})

/** A relay with the user's computers behind it, which says only what the test lets it say. */
export class ScriptedRelay {
  readonly clock = new ManualClock()
  readonly sockets: ScriptedSocket[] = []
  readonly #read = new Set<RelayFrame>()

  private constructor(readonly key: CryptoKey) {}

  static async start(keyByte = 7) {
    return new ScriptedRelay(await importE2eKey(new Uint8Array(32).fill(keyByte)))
  }

  get adapters(): Partial<ControllerAdapters> {
    const { sockets, clock } = this
    return {
      clock,
      fetch: async () => new Response(null, { status: 404 }),
      WebSocket: class extends ScriptedSocket {
        constructor(url: string) {
          super(url)
          sockets.push(this)
        }
      },
    }
  }

  get socket() {
    const socket = this.sockets.at(-1)
    if (!socket) throw new Error('no socket was opened')
    return socket
  }

  /** Opens the socket and greets the phone with these computers. */
  greet(...hosts: HostRow[]) {
    this.socket.open()
    this.socket.deliver({ t: 'ready', account: 'account-1' })
    this.socket.deliver({ t: 'hosts', hosts })
  }

  /** The next command of that name that reaches a computer; waits until the phone has encrypted it. */
  async command(method: string): Promise<SentCommand> {
    for (let attempt = 0; attempt < 500; attempt++) {
      for (const frame of this.socket.sent) {
        if (frame.t !== 'to-host' || this.#read.has(frame)) continue
        const { message, binaryBody } = await decryptMessage(this.key, String(frame.payload))
        const command = message as SentCommand
        if (command.method !== method) continue
        this.#read.add(frame)
        return { ...command, host: String(frame.host), ...(binaryBody && { bytes: binaryBody }) }
      }
      await settled()
    }
    throw new Error(`the phone didn't send ${method}`)
  }

  seal = (message: HostMessage, bytes?: Uint8Array) => encryptCommand(this.key, message, bytes)

  /** Lets the computer say something, and gives the phone the time to decrypt it. */
  async say(host: string, message: HostMessage, bytes?: Uint8Array) {
    const payload = await this.seal(message, bytes)
    this.socket.deliver({ t: 'from-host', host, payload })
    await settled()
  }

  /** Answers the next command of that name. */
  async answer(method: string, result: unknown) {
    const command = await this.command(method)
    await this.say(command.host, { id: command.id, ok: true, result })
    return command
  }

  async refuse(method: string, error: string) {
    const command = await this.command(method)
    await this.say(command.host, { id: command.id, ok: false, error })
    return command
  }
}
