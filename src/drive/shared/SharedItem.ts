import { tr } from '#i18n/locale.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { type Network, network } from '#platform/network.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import { onLineBack } from '#relay/onLineBack.ts'
import { sameAccount } from '#shared/account/names.ts'
import { isPassing, isUncertain } from '#shared/isUncertain.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { Store } from '#shared/Store.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import { Additions } from './Additions.ts'
import type { KeptWriting } from './KeptWriting.ts'
import { Retry } from './Retry.ts'
import type { Present, SharedCtl, SharedKind, SharedPush } from './sharedKind.ts'
import { WrittenOps } from './WrittenOps.ts'

export interface SharedView<Item, Place, Op = unknown> {
  /** As the relay has it, with what was written here and isn't there yet. */
  item: Item | undefined
  /** What went wrong last. */
  error: string
  /** What was to happen once, if that is what went wrong. */
  undone: Op | undefined
  /** It was deleted, or is no longer shared with the user. */
  gone: boolean
  /** How many written changes the relay has refused. They stay in the item, and on the phone. */
  refused: number
  /** The words among them whose place somebody has deleted, or written over. */
  adrift: string
  others: readonly Present<Place>[]
}

interface Surroundings<Item, Op, Place> {
  signIn: Pick<SignedIn<SharedCtl>, 'ask' | 'ctl' | 'me'>
  kind: SharedKind<Item, Op, Place>
  /** What is written and not sent, by the path of the item. */
  kept: Pick<KeptWriting, 'drop' | 'keep'>
  clock?: Clock
  network?: Network
}

const typingPauseMs = 900
/** So long a deleted table or document can be restored. */
const restorableMs = 7 * 24 * 60 * 60_000

/**
 * A table or a document that several people write at once. It follows the relay as long as somebody listens; what was
 * written in it goes on its way all the same, and again after an outage.
 */
export class SharedItem<Item, Op, Place> extends Store<SharedView<Item, Place, Op>> {
  /** By which the relay and what is kept know it. */
  readonly path: string
  readonly #parts: Required<Surroundings<Item, Op, Place>>
  readonly #written: WrittenOps<Item, Op>
  readonly #additions = new Additions()
  readonly #inTurn = oneAfterAnother()
  readonly #loads = new Reload((turn) => this.#load(turn))
  readonly #retry: Retry
  #loaded: Item | undefined
  #loadError = ''
  /** Why something that happens once didn't. */
  #failure: (Answer & { op?: Op | undefined }) | undefined
  /** Why what is written isn't there yet. */
  #sendError = ''
  #refusal = ''
  #isRemoved = false
  #missingSince: number | undefined
  /** The phone has room for what is written. */
  #isKept = true
  #place: Place | undefined
  #isHeard = false
  /** Somebody is in the middle of a word that isn't to be sent yet. */
  #isHeld = false
  /** What was sent last may have arrived or not; only the item itself can tell, if it is read after that. */
  #doubt: object | undefined
  /** Somebody is typing. */
  #isPausing = false
  #endTimer = () => {}

  constructor(
    parts: Surroundings<Item, Op, Place>,
    readonly id: string,
  ) {
    super({ item: undefined, error: '', undone: undefined, gone: false, refused: 0, adrift: '', others: [] })
    this.#parts = { clock: systemClock, network, ...parts }
    const { kept, kind } = parts
    this.path = `${kind.path}/${encodeURIComponent(id)}`
    const keep = (ops: readonly Op[]) => {
      this.#isKept =
        ops.length === 0 || kept.keep(this.path, { ops, missingSince: this.#missingSince }) !== false
      if (ops.length === 0) kept.drop(this.path)
    }
    this.#written = new WrittenOps(kind, keep, this.#parts.clock.now)
    this.#retry = new Retry(this.#again, { clock: this.#parts.clock, onLinkRestored: this.#onLineBack })
  }

  /** Goes on with what another run or window of the app has written and left; the relay may have got it. */
  takeOver = (left: readonly unknown[], missingSince?: number) => {
    this.#doubt = {}
    this.#missingSince = missingSince
    this.#written.takeOver(left.flatMap((op) => this.#parts.kind.readOp(op) ?? []))
    this.#show()
    this.#again()
  }

  /** Reads the item anew, and tries once more what the relay has refused. */
  reload = async () => {
    this.#failure = undefined
    this.#written.again()
    await Promise.all([this.#loads.refresh(), this.send()])
  }

  /** What happens once or fails: true when the relay has done it and the item shows it. Changes keep their order. */
  operate = (op: Op): Promise<boolean> =>
    this.#inTurn(async () => {
      await this.#sendWritten()
      return this.#told(await this.#once(op), op)
    })

  /** Asks for something that mustn't happen twice, unless the item shows it already. */
  async #once(op: Op): Promise<Answer | undefined> {
    const { remaining, traces } = this.#parts.kind
    const listed = async () => {
      if (this.#doubt || !this.#loaded) await this.#loads.refresh()
      return this.#doubt || !this.#loaded ? { error: this.#loadError } : (traces?.(op, this.#loaded) ?? [])
    }
    const add = async () => {
      const answer = await this.#post([op])
      this.#doubt = {}
      return answer
    }
    const before = await listed()
    if ('error' in before) return before
    if (this.#loaded && !remaining(op, this.#loaded, this.#loaded, true)) return { ok: {} }
    const answer = await this.#additions.add(JSON.stringify(op), { add, listed })
    if (answer?.ok) await listed()
    return answer
  }

  /**
   * What somebody writes or chooses: it shows at once, and is kept until the relay has taken it. It is sent now, after
   * a pause in the typing, or not before the next call.
   */
  write(op: Op, when: 'later' | 'now' | 'soon' = 'now') {
    this.#written.add(op)
    this.#show()
    this.#endPause()
    this.#isHeld = when === 'later'
    this.#isPausing = when === 'soon'
    if (when === 'soon') this.#endTimer = this.#parts.clock.after(typingPauseMs, () => void this.send())
    if (when === 'now') void this.send()
  }

  /** Sends what is written without waiting for a pause. */
  send = (): Promise<void> => {
    this.#endPause()
    this.#isHeld = false
    return this.#inTurn(() => this.#sendWritten())
  }

  /** Gives up what the relay has refused. */
  dropRefused = () => {
    this.#written.drop(this.#written.stuck())
    this.#failure = undefined
    this.#show()
  }

  /** Tells the others where the user is at work; nothing when they aren't any more. */
  here = (place: Place | undefined) => {
    this.#place = place
    if (place !== undefined) void this.#ask('POST', '/presence', this.#parts.kind.presence.body(place))
  }

  /** Deletes it for everybody; true when that has happened. */
  remove = async (): Promise<boolean> => {
    this.#isRemoved = true
    const answer = await this.#inTurn(() => this.#ask('DELETE'))
    if (isUncertain(answer)) await this.#loads.refresh()
    // This request or an earlier one may have deleted it, whose answer got lost.
    this.#isRemoved = answer?.status === 404 || this.snapshot().gone || this.#told(answer)
    if (this.#isRemoved) this.#written.forget()
    return this.#isRemoved
  }

  protected override whileHeard() {
    const { clock, kind, signIn } = this.#parts
    const { lookMs, renewMs } = kind.presence
    this.#isHeard = true
    void this.reload()
    const stops = [
      kind.hear(signIn.ctl, this.#hear),
      this.#onLineBack(this.#lineIsBack),
      signIn.ctl.onPrimaryChanged(() => void this.#loads.restart()),
      clock.every(lookMs, this.#forgetAbsent),
      renewMs ? clock.every(renewMs, () => this.here(this.#place)) : () => {},
    ]
    return () => {
      for (const stop of stops) stop()
      this.#isHeard = false
      this.#place = undefined
      void this.send()
    }
  }

  readonly #hear = ({ event, id, place, username }: SharedPush<Place>) => {
    if (id !== this.id) return
    if (event === 'ops' || event === 'acl') void this.#loads.refresh()
    if (event === 'deleted' && !this.#isRemoved) this.#end('deleted')
    if (event === 'presence' && username && place !== undefined) this.#meet(username, place)
  }

  #meet(username: string, place: Place) {
    const { clock, kind, signIn } = this.#parts
    if (sameAccount(username, signIn.me)) return
    const present = { username, place, at: clock.now() }
    const { others } = this.snapshot()
    const { slotOf } = kind.presence
    const at = others.findIndex((one) => slotOf(one) === slotOf(present))
    this.change({
      others: at < 0 ? [...others, present] : others.map((one, place) => (place === at ? present : one)),
    })
  }

  readonly #forgetAbsent = () => {
    const { others } = this.snapshot()
    const since = this.#parts.clock.now() - this.#parts.kind.presence.lastsMs
    const present = others.filter(({ at }) => at >= since)
    if (present.length < others.length) this.change({ others: present })
  }

  #endPause() {
    this.#endTimer()
    this.#isPausing = false
  }

  async #load({ signal }: LoadTurn) {
    const { kind } = this.#parts
    const taken = this.#written.taken()
    const doubt = this.#doubt
    const askedAt = this.#parts.clock.now()
    const reply = await this.#ask('GET', '', undefined, signal)
    if (!reply || signal.aborted) return
    // What got no answer meanwhile may have come after this one.
    if (reply.ok && this.#doubt && this.#doubt !== doubt) return void this.#loads.refresh()
    const item = reply.ok && kind.readItem(reply.ok, this.#loaded)
    if (item) {
      this.#written.sendLostAgain(item, taken, askedAt)
      this.#loaded = item
      this.#loadError = ''
      this.#missingSince = undefined
      this.#doubt = undefined
      this.change({ gone: false })
      this.#show()
      if (!this.#written.isUnsent()) this.#retry.end()
      if (!this.#isHeld && !this.#isPausing) void this.#inTurn(() => this.#sendWritten())
      return
    }
    if (reply.error === kind.texts.unknown) return this.#end('missing')
    this.#loadError = reply.error ?? tr('加载失败')
    this.#show()
    const isWanted = this.#isHeard || this.#written.isWaiting()
    if (isWanted && reply.error && isPassing(reply)) this.#retry.failed()
  }

  async #sendWritten() {
    if (this.#doubt && this.#written.isWaiting()) await this.#loads.refresh()
    if (this.#doubt) return
    let only: 'first' | undefined
    while (this.#written.isWaiting()) {
      const ops = this.#written.begin(only)
      const answer = await this.#post(ops)
      // The sign-in has ended, and the next one goes on with what is kept.
      if (!answer) return
      if (answer.ok) {
        this.#written.end('taken')
        this.#sendError = ''
        this.#told(answer)
        this.#retry.end()
        void this.#loads.refresh()
        if (!only) return
      } else if (isPassing(answer)) {
        this.#written.end('waiting')
        this.#doubt = {}
        this.#sendError = answer.error ?? ''
        this.#show()
        return this.#retry.failed()
      } else if (ops.length > 1) {
        // One of them is wrong: each goes alone, after a look at which have arrived.
        this.#written.end('waiting')
        only = 'first'
        await this.#loads.refresh()
      } else {
        this.#written.end('refused')
        this.#refusal = answer.error ?? ''
        this.#show()
      }
    }
  }

  readonly #onLineBack = (listener: () => void) =>
    onLineBack(this.#parts.signIn.ctl, listener, this.#parts.network)

  readonly #lineIsBack = () => {
    if (this.#failure && isPassing(this.#failure)) this.#failure = undefined
    this.#again()
  }

  readonly #again = () => {
    if (this.#isHeard) void this.#loads.refresh()
    if (!this.#isHeld) void this.#inTurn(() => this.#sendWritten())
  }

  #post(ops: readonly Op[]) {
    const { sent } = this.#parts.kind
    return this.#ask('POST', '/ops', { ops: sent ? ops.map(sent) : ops })
  }

  #ask = (method: string, path = '', body?: object, signal?: AbortSignal) =>
    this.#parts.signIn.ask(method, this.path + path, { as: 'oa', body, signal })

  /** Whether the relay has done it; if not, people are told why. */
  #told(answer: Answer | undefined, op?: Op) {
    this.#failure = answer?.error ? { ...answer, op } : undefined
    this.#show()
    return Boolean(answer?.ok)
  }

  #end(how: 'deleted' | 'missing') {
    const now = this.#parts.clock.now()
    this.#missingSince ??= now
    if (now - this.#missingSince > restorableMs) this.#written.forget()
    else this.#written.store()
    this.#loadError = tr(this.#parts.kind.texts[how])
    this.#sendError = ''
    this.#failure = undefined
    this.change({ gone: true })
    this.#show()
  }

  #show() {
    const { kind } = this.#parts
    const item = this.#loaded && this.#written.layOver(this.#loaded, !this.#doubt)
    const refused = this.#written.stuck()
    const adrift = item ? refused.flatMap((op) => kind.adrift?.(op, item) || []).join('\n') : ''
    const reasons = [
      this.#failure?.error,
      this.#written.isUnsent() &&
        this.#sendError &&
        !this.#isKept &&
        tr('手机存不下还没发出的内容，发出之前请不要关闭应用'),
      this.#written.isUnsent() && this.#sendError,
      this.#loadError,
      adrift && tr('你写的位置已被别人删除或改写，内容还留着'),
      refused.length > 0 && this.#refusal,
    ]
    const error = reasons.find(Boolean) || ''
    this.change({ item, refused: refused.length, adrift, error, undone: this.#failure?.op })
  }
}
