import { tr } from '#i18n/locale.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { type Asker, signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { definedFields } from '#shared/definedFields.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import { type ApiProbe, probeColleagueApi } from './probeColleagueApi.ts'

interface View {
  loading: boolean
  loaded: boolean
  error: string
  /** A key is being made or revoked. */
  busy: boolean
  key?: { createdAt?: number; lastUsedAt?: number }
  /** Empty where the relay didn't keep it. */
  secret: string
  model: string
  name: string
  /** Nobody knows whether the last change was made, so the key may be dead. */
  uncertain: boolean
  probe?: ApiProbe | 'running'
}

export type ApiAccessCtl = Pick<MultiNodeController, 'account' | 'httpAuth' | 'onLinkRestored' | 'username'>

const retryMs = 10_000
const path = '/app/im/colleague-api-key'

/** The key with which other programs talk to a colleague. Nothing of it is kept on the phone. */
export class ApiAccess extends Store<View> {
  readonly #signIn: Asker
  #probing: AbortController | undefined

  constructor(
    private readonly ctl: ApiAccessCtl,
    private readonly colleagueId: string,
    private readonly surroundings?: ConstructorParameters<typeof VisiblePolling>[2],
  ) {
    super({
      loading: true,
      loaded: false,
      error: '',
      busy: false,
      secret: '',
      model: colleagueId,
      name: '',
      uncertain: false,
    })
    this.#signIn = signedInTo(ctl)
  }

  protected override whileHeard() {
    const polling = new VisiblePolling(this.#recover, retryMs, this.surroundings)
    const unfollow = this.ctl.onLinkRestored(polling.look)
    polling.start()
    return () => {
      unfollow()
      polling.stop()
    }
  }

  /** What couldn't be read, or isn't certain, comes back by itself. */
  #recover = async () => {
    const isLacking = () => {
      const { busy, loaded, loading, uncertain } = this.snapshot()
      return !busy && !loading && (!loaded || uncertain)
    }
    const reply = isLacking() ? await this.#read() : undefined
    if (!reply?.ok || !isLacking()) return
    this.change({ error: '' })
    this.#take(reply.ok)
  }

  load = async () => {
    this.change({ loading: true, error: '' })
    const reply = await this.#read()
    if (!reply) return
    if (reply.ok) return this.#take(reply.ok)
    // A relay that knows no such route has no text for it either.
    const isTooOld = reply.status === 404 && reply.error === 'HTTP 404'
    const error = isTooOld ? tr('这台中继还没有这个接口，请先更新中继服务') : reply.error || tr('读取失败')
    this.change({ loading: false, error })
  }

  /** Makes a key; one that was there stops working. */
  create = () =>
    this.#act(
      () => this.#signIn.ask('POST', path, { body: { colleagueId: this.colleagueId } }),
      (body) => this.#take(body),
    )

  revoke = () =>
    this.#act(
      () => this.#signIn.ask('DELETE', this.#address()),
      () => this.#takeKey({}),
    )

  /** Really asks the colleague something, as a program would. */
  probe = async () => {
    const { model, probe, secret } = this.snapshot()
    if (!secret || probe === 'running') return
    const probing = new AbortController()
    this.#probing = probing
    this.change({ probe: 'running' })
    const result = await probeColleagueApi(secret, model, probing)
    if (this.#probing !== probing) return
    const { key } = this.snapshot()
    this.change({
      probe: result,
      ...(key && result?.kind === 'ok' && { key: { ...key, lastUsedAt: Date.now() } }),
    })
  }

  endProbe = () => {
    this.#probing?.abort()
    this.#probing = undefined
    this.change({ probe: undefined })
  }

  #address = () => `${path}?colleagueId=${encodeURIComponent(this.colleagueId)}`

  #read = () => this.#signIn.ask('GET', this.#address())

  async #act(send: () => Promise<Answer | undefined>, done: (body: Record<string, unknown>) => void) {
    const { busy, key: before } = this.snapshot()
    if (busy) return
    this.change({ busy: true })
    const reply = await send()
    if (!reply) return
    this.change({ error: reply.ok ? '' : reply.error || tr('操作失败') })
    if (reply.ok) done(reply.ok)
    else await this.#makeSure()
    // Another key than before, or none, says that it was done.
    if (this.snapshot().key?.createdAt !== before?.createdAt) this.change({ error: '' })
    this.change({ busy: false })
  }

  /** A change may have been made although it seems to have failed. */
  async #makeSure() {
    const now = await this.#read()
    if (now?.ok) this.#takeKey(now.ok)
    else this.change({ uncertain: true })
  }

  #take(body: Record<string, unknown>) {
    this.#takeKey(body)
    this.change({
      loading: false,
      loaded: true,
      model: filledText(body.model) ?? this.colleagueId,
      ...(typeof body.name === 'string' && { name: body.name.trim() }),
    })
  }

  #takeKey({ key, secret }: Record<string, unknown>) {
    const words = filledText(secret) ?? ''
    if (words !== this.snapshot().secret) this.endProbe()
    this.change({ key: readKey(key), secret: words, uncertain: false })
  }
}

function readKey(value: unknown) {
  if (!isRecord(value)) return undefined
  const { createdAt, lastUsedAt } = value
  return definedFields({ createdAt: readTime(createdAt), lastUsedAt: readTime(lastUsedAt) })
}

/** A number that no calendar has is none. */
const readTime = (value: unknown) =>
  typeof value === 'number' && !Number.isNaN(new Date(value).getTime()) ? value : undefined
