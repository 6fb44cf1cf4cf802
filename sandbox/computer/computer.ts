import type { Account } from '../core/account.ts'
import type { Clock } from '../core/clock.ts'

export interface ComputerTraits {
  device: string
  name: string
  version: string
  platform: 'darwin' | 'win32' | 'linux'
  client?: 'desktop' | 'cli'
  online?: boolean
  /** Knows only what the first release knew, and answers "Unknown method: …" to the rest. */
  old?: boolean
}

interface Link {
  /** Sends a message to the account's phones. */
  send(message: Record<string, unknown>): void
  /** Tells them what the list of computers says now. */
  listChanged(): void
  /** Tells them that the AI colleagues of this computer have changed. */
  colleaguesChanged(): void
  /** Tells them that something of this computer waits for a person, or no longer does. */
  attention(item: Record<string, unknown>): void
}

/** One simulated computer of an account. */
export class Computer {
  readonly device: string
  readonly platform: 'darwin' | 'win32' | 'linux'
  readonly client: 'desktop' | 'cli'
  readonly old: boolean
  version: string
  name: string
  online: boolean
  /** Errors that it answers with in place of carrying a method out. */
  readonly refusals = new Map<string, string>()
  /** In the cloud: it can be talked to, and no more. */
  isPlain = false
  /** Until when somebody listens to this computer's notices. */
  noticesUntil = 0

  constructor(
    traits: ComputerTraits,
    readonly account: Account,
    readonly clock: Clock,
    private readonly link: Link,
  ) {
    this.device = traits.device
    this.name = traits.name
    this.version = traits.version
    this.platform = traits.platform
    this.client = traits.client ?? 'desktop'
    this.online = traits.online ?? true
    this.old = traits.old ?? false
  }

  /** Tells every phone that listens: `computer.notify('__run__', { kind: 'start', … })`. */
  notify(id: string, event: Record<string, unknown>) {
    if (this.clock.now() < this.noticesUntil) this.link.send({ id, event })
  }

  colleaguesChanged() {
    this.link.colleaguesChanged()
  }

  /** The relay keeps it for phones that aren't there, too. */
  attention(item: Record<string, unknown>) {
    this.link.attention({ ...item, host: this.device })
  }

  /** Changes what the list of computers says of this one. Going offline ends its notices. */
  change(traits: Partial<Pick<Computer, 'name' | 'online' | 'version'>>) {
    Object.assign(this, traits)
    if (!this.online) this.noticesUntil = 0
    this.link.listChanged()
  }

  /** An assistant that runs at the relay's instead of on somebody's desk. */
  get isCloud() {
    return this.device.startsWith('cloud-')
  }

  get rootDir() {
    return this.platform === 'win32' ? 'C:\\' : '/'
  }

  get homeDir() {
    if (this.platform === 'win32') return 'C:\\Users\\demo'
    return this.platform === 'darwin' ? '/Users/demo' : '/home/demo'
  }
}
