import type { Sandbox } from '../sandbox/server.ts'

interface ServiceManners {
  features?: string[]
  /** Empty for a service that waits to be spoken to, as it does here unless told otherwise. */
  greeting?: string
  /** Whether sounds at the microphone count as words. */
  playsAlong?: boolean
  sound?: 's16' | 'f32'
  isSilent?: boolean
  video?: 'taken' | 'refused' | 'silent'
  /** Asked for where the phone offers it. */
  codec?: 'vp8' | 'vp9' | 'h264' | 'jpeg'
  refusal?: string
}

interface HostManners {
  /** What happens to a task that comes while a turn runs. */
  whenBusy?: 'fold' | 'queue'
  unreadMs?: number
  /** How long it takes to say whether a task could be taken back. */
  withdrawMs?: number
}

/** What the speech service makes of the user's words; it finds out by itself when nothing is given. */
interface Wish {
  say?: string
  ask?: string
  withdraw?: string
  task?: number
  hangUp?: boolean
}

/** What the speech service knows of a call. */
export interface KnownCall {
  voice: string
  isReady: boolean
  isOver: boolean
  microphone: { frames: number; loudness: number; loudSeconds: number; pitch: number }
  camera?: { codec?: string; isOpen: boolean; frames: number; keys: number; width?: number; height?: number }
  heard: string[]
  said: string[]
  tools: { name: string; task?: number; summary?: string; result?: { text: string; status: string } }[]
  ledger: { task: number; summary: string; status: string }[]
}

export interface KeptRecord {
  id: string
  text: string
  recording?: { path: string; seconds: number; loudness: number; sha256: string }
}

/** The other side of an account's calls: the speech service, and the computer that works and keeps the records. */
export class Calls {
  constructor(
    private readonly sandbox: Pick<Sandbox, 'control'>,
    private readonly account: { username: string },
    private readonly device = 'pc-studio',
  ) {
    this.service()
  }

  #order = (action: string, fields: object = {}) =>
    this.sandbox.control({ action, account: this.account.username, ...fields })

  #onHost = (action: string, fields: object = {}) => this.#order(action, { device: this.device, ...fields })

  /** How the next calls are taken. */
  service(manners: ServiceManners = {}) {
    this.#order('callService', { greeting: '', playsAlong: false, ...manners })
  }

  /** How the computer treats what a call asks of it. */
  host(manners: HostManners = {}) {
    this.#onHost('callHost', manners)
  }

  userSays(text: string, wish?: Wish) {
    this.#order('callHears', { text, ...(wish && { wish }) })
  }

  serviceSays(text: string) {
    this.#order('callSpeaks', { text })
  }

  /** Any message of the service, also one that it would never send. */
  send(message: { t: string } & Record<string, unknown>) {
    this.#order('callSends', { message })
  }

  interrupt() {
    this.#order('callInterrupts')
  }

  /** With "silent" the line stays open, and nothing comes any more. */
  end(how: 'ended' | 'closed' | 'cut' | 'silent' = 'ended') {
    this.#order('callEnds', { how })
  }

  /** Something that the computer did in the background is done. */
  news(session: string, text: string, outcome: 'done' | 'failed' = 'done') {
    this.#onHost('callNews', { session, text, outcome })
  }

  get all() {
    return this.#order('calls') as KnownCall[]
  }

  /** The newest one: `await expect.poll(() => calls.last?.heard).toEqual(['…'])`. */
  get last() {
    return this.all.at(-1)
  }

  records(session: string) {
    return this.#onHost('callRecords', { session }) as KeptRecord[]
  }

  /** The calls that the computer keeps itself awake for. */
  get leases() {
    return this.#onHost('callLeases') as { callId: string; isSaving: boolean; delivery: boolean }[]
  }
}
