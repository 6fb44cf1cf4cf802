import { createSocket, type RemoteInfo, type Socket } from 'node:dgram'

interface Address {
  address: string
  port: number
}

/**
 * Carries what two ends of a connection send each other, so that it can be halted on the way: both go on and hear
 * nothing more.
 */
export class Detour {
  isHalted = false
  #isClosed = false
  readonly #front = createSocket('udp4')
  /** One way back for each address that calls. */
  readonly #ways = new Map<string, Socket>()

  private constructor(private readonly target: Address) {}

  /** A way around to the address, beside which it begins. */
  static async to(target: Address) {
    const detour = new Detour(target)
    detour.#front.on('message', (message, caller) => detour.#forward(message, caller))
    await new Promise<void>((resolve, reject) => {
      detour.#front.once('error', reject)
      detour.#front.bind(0, target.address, resolve)
    })
    return detour
  }

  get port() {
    return this.#front.address().port
  }

  close() {
    if (this.#isClosed) return
    this.#isClosed = true
    for (const socket of [this.#front, ...this.#ways.values()]) socket.close()
    this.#ways.clear()
  }

  #forward(message: Buffer, caller: RemoteInfo) {
    if (this.isHalted) return
    const name = `${caller.address}:${caller.port}`
    const way = this.#ways.get(name) ?? this.#wayBack(caller)
    this.#ways.set(name, way)
    way.send(message, this.target.port, this.target.address)
  }

  #wayBack({ address, port }: Address) {
    const way = createSocket('udp4')
    way.on('message', (message) => {
      if (!this.isHalted) this.#front.send(message, port, address)
    })
    return way
  }
}
