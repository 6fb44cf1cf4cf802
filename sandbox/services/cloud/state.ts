/*
 * Models the cloud assistants of an account. claimWorkspace returns the live workspace or makes
 * one; start hands a command to its computer, and the replies gather in a Log of that command,
 * while what the computer sends unasked goes to a separate Log. Phones read both by page, passing
 * the last seq they have. State changes run in the background by the world's clock.
 */
import { randomUUID } from 'node:crypto'
import { answer } from '../../computer/answer.ts'
import { Computer } from '../../computer/computer.ts'
import type { Account } from '../../core/account.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'

/** How long each step of making, restarting or deleting one takes. */
const stepMs = 3000

/** How long a notice can still be asked for. */
const noticeMs = 30_000

interface Response {
  seq: number
  /**
   * Only for judging the age of a row; page strips it from what phones get.
   */
  at: number
  response: Record<string, unknown>
  binaryBase64?: string
}

/** What a cloud assistant said, in order, for phones that ask again and again. */
class Log {
  readonly #responses: Response[] = []
  #seq = 0

  /**
   * Numbers start at 1, so a phone that has nothing yet asks with after = 0. The binary field is
   * left out when there are no bytes.
   */
  add(response: Record<string, unknown>, bytes?: Uint8Array) {
    const binaryBase64 = bytes && Buffer.from(bytes).toString('base64')
    this.#responses.push({
      seq: ++this.#seq,
      at: Date.now(),
      response,
      ...(binaryBase64 && { binaryBase64 }),
    })
  }

  page(after: number, notBefore = 0) {
    // Takes rows strictly after the given seq, at most 1024. With 1500 rows and after = 0 the
    // first page ends at nextSeq 1024, and the next one brings the other 476. An empty page
    // returns the caller's own number, so the position never falls back.
    const rows = this.#responses.filter(({ seq, at }) => seq > after && at >= notBefore).slice(0, 1024)
    return {
      responses: rows.map(({ at: _, ...row }) => row),
      nextSeq: rows.at(-1)?.seq ?? after,
    }
  }
}

interface Rpc {
  id: string
  log: Log
  done: boolean
}

/** An assistant that runs at the relay's and is asked over HTTP. */
export class CloudWorkspace {
  readonly workspaceId = randomUUID()
  readonly hostDeviceId = `cloud-${this.workspaceId}`
  generation = 1
  /**
   * Starts as "ready", so an order gets a usable assistant at once; the claim endpoint plays the
   * steps of making one by calling become.
   */
  state: 'allocating' | 'provisioning' | 'ready' | 'error' | 'deleting' | 'deleted' = 'ready'
  recovery?: { lastFailure?: object; halted?: { reason: string; retryAt?: number } }
  readonly #operations = new Map<string, number>()
  readonly computer: Computer
  readonly #notices = new Log()
  readonly #byRequest = new Map<string, Rpc>()

  constructor(
    account: Account,
    private readonly world: World,
  ) {
    const traits = {
      device: this.hostDeviceId,
      name: '云 Nimbra',
      version: '3.2.0',
      platform: 'linux',
    } as const
    this.computer = new Computer(traits, account, world.clock, {
      // Notices are stored instead of pushed, and wait here until a phone asks for them.
      send: (notice) => this.#notices.add(notice),
      listChanged: () => {},
      colleaguesChanged: () => world.relay.push(account, { t: 'colleagues' }),
      attention: (item) => world.tellAttention(account, item),
    })
    this.computer.noticesUntil = Number.POSITIVE_INFINITY
    // rosterOf reads inCloud too, which puts this computer's colleagues on the account's roster.
    account.inCloud.push(this.computer)
  }

  /** Starts a command, once for each request id. */
  start(requestId: string, command: Record<string, unknown>, bytes?: Uint8Array) {
    const running = this.#byRequest.get(requestId)
    if (running) return running
    const rpc: Rpc = { id: randomUUID(), log: new Log(), done: false }
    // Stored before the command runs, so a repeat that arrives meanwhile gets this same Rpc. The
    // caller has it at once, and replies are added later.
    this.#byRequest.set(requestId, rpc)
    // A failure is noted among the world's faults and not in the log. The Rpc becomes done either
    // way, otherwise phones would poll forever.
    answer(this.computer, command, bytes, this.world, (reply, body) => rpc.log.add(reply, body))
      .catch((error) => this.world.faults.note('cloud command', String(error), this.computer.account.name))
      .finally(() => {
        rpc.done = true
      })
    return rpc
  }

  rpc(id: string) {
    return [...this.#byRequest.values()].find((rpc) => rpc.id === id)
  }

  notices(after: number) {
    // Age is measured in real time, not by the world's clock. A notice from 31 seconds ago is
    // dropped from the page, whereas replies to commands have no such limit.
    return { generation: this.generation, ...this.#notices.page(after, Date.now() - noticeMs) }
  }

  /**
   * "error" still counts as live, so a halted assistant keeps its place and a claim returns it
   * instead of making another.
   */
  get isLive() {
    return this.state !== 'deleting' && this.state !== 'deleted'
  }

  /**
   * The first state is set before the first wait, so a caller that doesn't await this already sees
   * it in row(). One more step passes after the last state before the promise resolves.
   */
  async become(...states: CloudWorkspace['state'][]) {
    for (const state of states) {
      this.state = state
      await this.world.clock.wait(stepMs)
    }
  }

  /** Each request is carried out once. */
  operate(kind: 'delete' | 'restart', requestKey: string) {
    const known = this.#operations.get(requestKey)
    // A known key returns the generation it got the first time. If key "a" restarted from 1 to 2,
    // asking again with "a" gives 2 and restarts nothing.
    if (known !== undefined) return known
    if (kind === 'delete') void this.become('deleting', 'deleted')
    else {
      // Raised before the answer is given, so commands that expect the old generation are declined
      // from now on. Deleting leaves the number alone.
      this.generation++
      this.recovery = undefined
      void this.become('provisioning', 'ready')
    }
    this.#operations.set(requestKey, this.generation)
    return this.generation
  }

  /** What the list of workspaces says of it. */
  row() {
    const { workspaceId, hostDeviceId, generation, state, recovery } = this
    return {
      workspaceId,
      hostDeviceId,
      generation,
      state,
      ...(recovery && { recovery }),
      ownerAccountId: this.computer.account.id,
    }
  }
}

export const workspacesOf = stateOf((_: Account): CloudWorkspace[] => [])

export function claimWorkspace(account: Account, world: World) {
  // Keeps an account to one live workspace at a time; deleted ones stay in the list behind the
  // newest.
  const live = workspacesOf(account).find(({ isLive }) => isLive)
  if (live) return live
  const workspace = new CloudWorkspace(account, world)
  workspacesOf(account).unshift(workspace)
  return workspace
}

/** What phones have asked for, by the key of the request. */
export const claimsOf = stateOf((_: Account) => new Map<string, CloudWorkspace>())

/** How far assistants are given out. */
export const givingOf = stateOf((_: World) => ({ claimsEnabled: true, claimStatus: 'open' }))
