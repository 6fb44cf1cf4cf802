import { tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import { onLineBack } from '#relay/onLineBack.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { Store } from '#shared/Store.ts'
import { calmly } from '#shared/sync/calmly.ts'
import { LostAnswer } from '#shared/sync/LostAnswer.ts'
import { lookNowAndLater } from '#shared/sync/late.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import { lateWord } from '#ui/layers/lateWord.ts'
import type { SharedCtl } from '../shared/sharedKind.ts'
import { type CloudList, readCloudList } from './cloudList.ts'
import { cloudListCacheKey, cloudListScope, readCachedCloudList } from './cloudListCopies.ts'
import { type CloudListKind, listKinds } from './listKinds.ts'

interface View {
  lists: CloudList | undefined
  /** What went wrong last; the lists stay. */
  error: string
  isCreating: boolean
}

interface Act {
  path?: string
  body?: object
  hasHappened: (lists: CloudList) => boolean
}

/** All tables or all documents that somebody can open. At first they are as they were the last time. */
export class CloudLists extends Store<View> {
  readonly #loads = new Reload((turn) => this.#load(turn))
  /** Keeps those without a title that were there before. */
  readonly #creating = new LostAnswer<readonly string[]>({ find: () => this.#untitled() })
  /** The last one that was made for a group, as long as it isn't known to hang there. */
  #unattached: { id: string; conv: string } | undefined
  #scope: string | undefined
  #loadError = ''
  #actionError = ''
  /** Something has changed, be it here. */
  readonly #hear = lookNowAndLater(systemClock, calmly(systemClock, this.#loads.refresh))

  constructor(
    readonly kind: CloudListKind,
    private readonly signIn: SignedIn<SharedCtl>,
    private readonly storage: KeyValueStore = keyValue,
  ) {
    super({ lists: undefined, error: '', isCreating: false })
    this.#openKept()
  }

  /** Reads them anew; what went wrong before is over. */
  reload = () => {
    this.#tell('')
    return this.#loads.refresh()
  }

  /** Reads them again if that failed. Why something else wasn't done stays in sight. */
  retry = () => this.#loadError && this.#loads.refresh()

  /** Makes an empty one, in a group for everybody there. Answers with its id when it can be opened. */
  create = async (conv?: string): Promise<string | undefined> => {
    if (this.snapshot().isCreating) return
    this.change({ isCreating: true })
    const begun = this.#unattached?.conv === conv ? this.#unattached?.id : undefined
    const id = begun && this.#mineWithoutTitle().includes(begun) ? begun : await this.#create()
    const isThere = id !== undefined && (conv === undefined || (await this.attach(id, conv)))
    if (id !== undefined && conv !== undefined) this.#unattached = isThere ? undefined : { id, conv }
    this.change({ isCreating: false })
    return isThere ? id : undefined
  }

  /** Lets everybody in a group write in one. */
  attach = (id: string, conv: string) =>
    this.#act('POST', id, {
      path: '/groups',
      body: { conv, attach: true },
      hasHappened: ({ inGroups }) => inGroups.some((item) => item.id === id && item.conv === conv),
    })

  delete = (id: string) =>
    this.#act('DELETE', id, {
      hasHappened: ({ mine, sharedOut }) => [...mine, ...sharedOut].every((item) => item.id !== id),
    })

  protected override whileHeard() {
    const { ctl, onRelayKnown } = this.signIn
    const load = calmly(systemClock, this.#loads.refresh)
    this.#openKept()
    void this.reload()
    const stops = [
      this.kind.hear(ctl, this.#hear),
      onRelayKnown(load),
      onLineBack(ctl, () => void this.reload()),
      ctl.onPrimaryChanged(() => {
        this.#openKept()
        void this.#loads.restart()
      }),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** Shows the lists as they were the last time, each region's own. */
  #openKept() {
    const scope = cloudListScope(this.signIn.ctl)
    if (!scope || scope === this.#scope) return
    this.#scope = scope
    this.change({ lists: readCachedCloudList(this.kind.name, scope, this.storage) })
  }

  /** When an answer got lost and a new one has come, that is it, and nobody needs another. */
  async #create() {
    const newSince = (earlier: readonly string[]) =>
      this.#mineWithoutTitle().find((id) => !earlier.includes(id))
    const arrived = await this.#creating.arrived().catch(() => null)
    if (arrived) return newSince(arrived)
    if (arrived === null) return void this.#tell(this.#loadError)
    const earlier = this.#mineWithoutTitle()
    const post = () => this.#ask('POST', '', { title: '' })
    const answer: Answer | undefined = await this.#creating.send({ what: earlier, earlier }, post)
    this.#tell(answer?.error ?? '')
    if (!answer?.ok) return
    this.#hear()
    const { id = newSince(earlier) }: { id?: unknown } = answer.ok
    return id === undefined ? undefined : String(id)
  }

  #mineWithoutTitle = () => (this.snapshot().lists?.mine ?? []).flatMap(({ id, title }) => (title ? [] : id))

  async #untitled() {
    await this.#loads.refresh()
    if (this.#loadError) throw new Error(this.#loadError)
    return this.#mineWithoutTitle()
  }

  /** Where the answer gets lost, the lists tell whether it has happened. */
  async #act(method: string, id: string, { path = '', body, hasHappened }: Act) {
    const { mine = [], sharedOut = [] } = this.snapshot().lists ?? {}
    const tell = lateWord([...mine, ...sharedOut].find((item) => item.id === id)?.title)
    const answer = await this.#ask(method, `/${encodeURIComponent(id)}${path}`, body)
    // An earlier request may have deleted it, whose answer got lost.
    let isDone = Boolean(answer?.ok) || (method === 'DELETE' && answer?.status === 404)
    if (isDone) this.#hear()
    else if (isUncertain(answer)) {
      await this.#loads.refresh()
      const { lists } = this.snapshot()
      isDone = !this.#loadError && lists !== undefined && hasHappened(lists)
    }
    const error = isDone ? '' : (answer?.error ?? '')
    this.#tell(error)
    if (error && this.isLeft) tell(error)
    return isDone
  }

  async #load({ signal }: LoadTurn) {
    const { name } = this.kind
    const scope = cloudListScope(this.signIn.ctl)
    const reply = await this.signIn.ask('GET', this.kind.path, { as: 'oa', signal })
    if (!reply || signal.aborted) return
    const lists = readCloudList(name, reply.ok)
    this.#loadError = lists ? '' : (reply.error ?? tr('加载失败'))
    if (lists && scope) this.storage.set(cloudListCacheKey(name, scope), JSON.stringify(reply.ok))
    this.change({ lists: lists ?? this.snapshot().lists, error: this.#error })
  }

  #ask = (method: string, path: string, body?: object) =>
    this.signIn.ask(method, this.kind.path + path, { as: 'oa', body })

  get #error() {
    return this.#actionError || this.#loadError
  }

  #tell(error: string) {
    this.#actionError = error
    this.change({ error: this.#error })
  }
}

const tables = perSignIn((_: SharedCtl, _account, signIn) => new CloudLists(listKinds.tables, signIn))
const docs = perSignIn((_: SharedCtl, _account, signIn) => new CloudLists(listKinds.docs, signIn))

/** Those of whoever is signed in. */
export const cloudListsFor = { docs, tables }
