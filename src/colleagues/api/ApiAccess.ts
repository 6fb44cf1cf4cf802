import { tr } from '#i18n/locale.ts'
import { type ImApiResult, imApi } from '#relay/http/imApi.ts'
import type { HttpAuth } from '#relay/link.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { type ApiProbe, probeColleagueApi } from './probeColleagueApi.ts'

interface View {
  loading: boolean
  loaded: boolean
  error: string
  /** A key is being made or revoked. */
  busy: boolean
  key?: { createdAt: number; lastUsedAt?: number }
  /** Empty where the relay didn't keep it. */
  secret: string
  model: string
  name: string
  /** Nobody knows whether the last change was made, so the key may be dead. */
  uncertain: boolean
  probe?: ApiProbe | 'running'
}

const path = '/app/im/colleague-api-key'

/** The key with which other programs talk to a colleague. Nothing of it is kept on the phone. */
export class ApiAccess extends Store<View> {
  #probing: AbortController | undefined

  constructor(
    private readonly ctl: { httpAuth(): HttpAuth | null },
    private readonly colleagueId: string,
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
  }

  load = async () => {
    this.change({ loading: true, error: '' })
    const reply = await this.#read()
    if (reply.ok) return this.#take(reply.ok)
    // A relay that knows no such route has no text for it either.
    const isTooOld = reply.status === 404 && reply.error === 'HTTP 404'
    const error = isTooOld ? tr('这台中继还没有这个接口，请先更新中继服务') : reply.error || tr('读取失败')
    this.change({ loading: false, error })
  }

  /** Makes a key; one that was there stops working. */
  create = () =>
    this.#act(
      () => imApi(this.ctl, 'POST', path, { colleagueId: this.colleagueId }),
      (body) => this.#take(body),
      async () => {
        const now = await this.#read()
        if (now.ok) this.#takeKey(now.ok)
        else this.change({ uncertain: true })
      },
    )

  revoke = () =>
    this.#act(
      () => imApi(this.ctl, 'DELETE', this.#address()),
      () => {
        this.endProbe()
        this.change({ key: undefined, secret: '', uncertain: false })
      },
    )

  /** Really asks the colleague something, as a program would. */
  probe = async () => {
    const { model, probe, secret } = this.snapshot()
    if (!secret || probe === 'running') return
    const probing = new AbortController()
    this.#probing = probing
    this.change({ probe: 'running' })
    const result = await probeColleagueApi(secret, model, probing)
    if (this.#probing === probing) this.change({ probe: result })
  }

  endProbe = () => {
    this.#probing?.abort()
    this.#probing = undefined
    this.change({ probe: undefined })
  }

  #address = () => `${path}?colleagueId=${encodeURIComponent(this.colleagueId)}`

  #read = () => imApi(this.ctl, 'GET', this.#address())

  async #act(
    send: () => Promise<ImApiResult>,
    done: (body: Record<string, unknown>) => void,
    failed: () => unknown = () => {},
  ) {
    if (this.snapshot().busy) return
    this.change({ busy: true })
    const reply = await send()
    this.change({ busy: false, error: reply.ok ? '' : reply.error || tr('操作失败') })
    if (reply.ok) done(reply.ok)
    else await failed()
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
  return {
    createdAt: typeof createdAt === 'number' ? createdAt : 0,
    ...(typeof lastUsedAt === 'number' && { lastUsedAt }),
  }
}
