import { tr } from '#i18n/locale.ts'
import { calmly } from '#im/data/calmly.ts'
import { systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import { isUncertain } from '#shared/RequestKeys.ts'
import { Store } from '#shared/Store.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import { onLineBack } from '../shared/onLineBack.ts'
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

/** All tables or all documents that somebody can open. At first they are as they were the last time. */
export class CloudLists extends Store<View> {
  readonly #loads = new Reload((turn) => this.#load(turn))
  #loadError = ''
  #actionError = ''

  constructor(
    readonly kind: CloudListKind,
    private readonly signIn: SignedIn<SharedCtl>,
    private readonly storage: KeyValueStore = keyValue,
  ) {
    const lists = readCachedCloudList(kind.name, cloudListScope(signIn.ctl), storage)
    super({ lists, error: '', isCreating: false })
  }

  /** Reads them anew; what went wrong before is over. */
  reload = () => {
    this.#tell('')
    return this.#loads.refresh()
  }

  /** Makes an empty one, in a group for everybody there. Answers with its id when it can be opened. */
  create = async (conv?: string): Promise<string | undefined> => {
    if (this.snapshot().isCreating) return
    this.change({ isCreating: true })
    const id = await this.#create()
    const isThere = id !== undefined && (conv === undefined || (await this.attach(id, conv)))
    this.change({ isCreating: false })
    return isThere ? id : undefined
  }

  /** Lets everybody in a group write in one. */
  attach = (id: string, conv: string) =>
    this.#act('POST', `/${encodeURIComponent(id)}/groups`, { conv, attach: true })

  delete = (id: string) => this.#act('DELETE', `/${encodeURIComponent(id)}`)

  protected override whileHeard() {
    const { ctl, onRelayKnown } = this.signIn
    const load = calmly(systemClock, this.#loads.refresh)
    void this.reload()
    const stops = [
      this.kind.hear(ctl, load),
      onRelayKnown(load),
      onLineBack(ctl, () => void this.reload()),
      ctl.onPrimaryChanged(() => void this.#loads.restart()),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }

  async #create() {
    const earlier = this.snapshot().lists?.mine.map(({ id }) => id)
    const answer = await this.#ask('POST', '', { title: '' })
    if (answer?.ok?.id) {
      this.#tell('')
      void this.#loads.refresh()
      return String(answer.ok.id)
    }
    this.#tell(answer?.error ?? '')
    if (!answer || answer.ok || !isUncertain(answer) || !earlier) return
    // The answer got lost. If a new one has come, that is it, and nobody needs another.
    await this.#loads.refresh()
    const come = this.snapshot().lists?.mine.find(({ id, title }) => !title && !earlier.includes(id))
    if (come) this.#tell('')
    return come?.id
  }

  async #act(method: string, path: string, body?: object) {
    const answer = await this.#ask(method, path, body)
    // An earlier request may have deleted it, whose answer got lost.
    const isDone = Boolean(answer?.ok) || (method === 'DELETE' && answer?.status === 404)
    this.#tell(isDone ? '' : (answer?.error ?? ''))
    if (isDone || (answer && isUncertain(answer))) void this.#loads.refresh()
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
