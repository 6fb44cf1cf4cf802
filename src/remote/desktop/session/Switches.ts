import { inTime } from '#platform/clock.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import {
  checkRemoteDesktopReply,
  type DesktopText,
  friendLinkIsGone,
  isRemoteDesktopFrameRate,
  isRemoteDesktopQuality,
  RemoteDesktopRefusal,
  readChangedRemoteDesktop,
} from '../protocol/remoteDesktop.ts'
import type { RemoteDesktopSnapshot } from './snapshot.ts'
import { type SwitchKind, type SwitchValues, switchKinds } from './switchKinds.ts'
import { patienceMs, type Viewing } from './Viewing.ts'

interface Choice {
  kind: SwitchKind
  value: SwitchValues[SwitchKind]
}

/** What became of a change: either of the two, or nothing when nobody knows. */
interface Outcome {
  shown?: Partial<RemoteDesktopSnapshot>
  refusal?: DesktopText
}

/**
 * Changes display, quality and frame rate of a session, one after another. While it is not certain what the computer
 * shows, the kind's "switching" field stays in the snapshot and the computer gets no input.
 */
export class Switches {
  readonly #newest = new Map<SwitchKind, Choice>()
  /** The last choice of all kinds. */
  #latest: Choice | undefined
  /** Kinds of which nobody knows what became of a change. */
  readonly #uncertain = new Set<SwitchKind>()
  #queue: Promise<unknown> = Promise.resolve()
  readonly #restoring = oneAfterAnother()
  #isOver = false

  constructor(
    private readonly sessionId: string,
    private readonly viewing: Viewing,
    private readonly releaseInput: () => void,
  ) {}

  end() {
    this.#isOver = true
  }

  /** True once the computer has confirmed it, or when there is nothing to change. */
  async choose<Kind extends SwitchKind>(kind: Kind, value: SwitchValues[Kind]): Promise<boolean> {
    const { snapshot } = this.viewing
    const { field, switching, error, ability, unsupported } = switchKinds[kind]
    if (snapshot.phase !== 'connected' || !isAllowed[kind](value)) return false
    const isShown = snapshot[switching] === undefined && snapshot[field] === value
    const obstacle = snapshot[ability] ? missingDisplay(snapshot, kind, value) : unsupported
    if (isShown || obstacle) {
      this.viewing.update({ [error]: isShown ? undefined : obstacle })
      return isShown
    }
    const choice = { kind, value }
    this.#newest.set(kind, choice)
    this.#latest = choice
    this.viewing.update({ [switching]: value, [error]: undefined })
    this.releaseInput()
    const done = this.#queue.then(() => this.#carryOut(choice))
    this.#queue = done
    return done
  }

  /**
   * Asks for what was chosen in an earlier connection. The computer takes input meanwhile, and may as well not answer;
   * what is chosen now doesn't wait for that.
   */
  restore<Kind extends SwitchKind>(kind: Kind, value: SwitchValues[Kind]) {
    void this.#restoring(async () => {
      const { snapshot, means } = this.viewing
      const { field, ability } = switchKinds[kind]
      const isMoot = !snapshot[ability] || snapshot[field] === value || this.#newest.has(kind)
      if (this.#isOver || isMoot) return
      const latest = this.#latest
      const { shown } = await inTime<Outcome>(means.clock, patienceMs, this.#ask({ kind, value }), {})
      if (!shown || this.#isOver || this.#newest.has(kind)) return
      // Of the rest something newer may have been told meanwhile.
      this.viewing.update(this.#latest === latest ? shown : { [field]: value })
    })
  }

  async #carryOut(choice: Choice) {
    const { kind, value } = choice
    if (this.#isOver || this.#newest.get(kind) !== choice) return false
    const wasUncertain = this.#uncertain.has(kind)
    if (!wasUncertain && this.viewing.snapshot[switchKinds[kind].field] === value) {
      this.#settle(choice, { shown: {} }, wasUncertain)
      return true
    }
    const asked = this.#ask(choice)
    const outcome = await inTime(this.viewing.means.clock, patienceMs, asked, undefined)
    this.#settle(choice, outcome ?? {}, wasUncertain)
    // A late answer still counts, unless something else was chosen meanwhile.
    if (!outcome)
      void asked.then((late) => {
        if (this.#latest === choice) this.#settle(choice, late, wasUncertain)
      })
    return !this.#isOver && outcome?.shown !== undefined
  }

  #settle(choice: Choice, { shown, refusal }: Outcome, wasUncertain: boolean) {
    if (this.#isOver) return
    const { kind, value } = choice
    const { switching, error, unconfirmed } = switchKinds[kind]
    // A refusal tells nothing about the change before it, of which nobody knows what became.
    const isCertain = shown !== undefined || (refusal !== undefined && !wasUncertain)
    if (isCertain) this.#uncertain.delete(kind)
    else this.#uncertain.add(kind)
    if (shown) this.viewing.chosen = { ...this.viewing.chosen, [kind]: value }
    const isNewest = this.#newest.get(kind) === choice
    this.viewing.update({
      ...shown,
      ...(isNewest && {
        [switching]: isCertain ? undefined : value,
        [error]: isCertain ? refusal : unconfirmed,
      }),
    })
  }

  async #ask({ kind, value }: Choice): Promise<Outcome> {
    const { method, field, failed } = switchKinds[kind]
    const { sessionId } = this
    try {
      const reply = checkRemoteDesktopReply(
        await this.viewing.means.command(method, { sessionId, [field]: value }),
      )
      const shown = readShown(reply)
      const isAnswer = shown?.[field] === value && (kind !== 'display' || reply.sessionId === sessionId)
      return isAnswer ? { shown } : {}
    } catch (error) {
      if (isNeverSent(error)) return { refusal: failed }
      if (!isRefusal(error)) return {}
      return { refusal: error.said ? error.text : failed }
    }
  }
}

function readShown(reply: Record<string, unknown>): Partial<RemoteDesktopSnapshot> | undefined {
  const changed = readChangedRemoteDesktop(reply)
  if (!changed) return
  const { displays, selectedDisplayId, capture, quality, frameRate } = changed
  return {
    displays,
    displayId: selectedDisplayId,
    capture,
    ...(quality && { quality }),
    ...(frameRate && { frameRate }),
  }
}

/** The link to a friend's computer says so itself when no answer came; the change may be done all the same. */
const unanswered = ['ASSISTANCE_TIMEOUT', 'ASSISTANCE_ENDED']

const isRefusal = (error: unknown): error is RemoteDesktopRefusal =>
  error instanceof RemoteDesktopRefusal && error.code !== undefined && !unanswered.includes(error.code)

const isNeverSent = (error: unknown) =>
  error instanceof RemoteDesktopRefusal && error.said === friendLinkIsGone

const isAllowed = {
  display: () => true,
  quality: isRemoteDesktopQuality,
  frameRate: isRemoteDesktopFrameRate,
}

const longestDisplayId = 128

function missingDisplay({ displays }: RemoteDesktopSnapshot, kind: SwitchKind, value: unknown) {
  const selectable = displays.filter(({ id }) => id.length >= 1 && id.length <= longestDisplayId)
  if (kind !== 'display' || selectable.some(({ id }) => id === value)) return
  return '选择的显示器已断开或不可采集。'
}
