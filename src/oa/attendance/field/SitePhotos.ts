/*
 * Fetches the photos of one field punch with the account's token and offers them as object URLs.
 * load() publishes the files in one step, and refusalOf turns a bad reply into a text for the user
 * and a flag that bars further tries. whileShown frames this: its cleanup aborts a running load,
 * revokes the URLs and returns to the blank view.
 */
import { fetchPatiently } from '#files/relay/fetchPatiently.ts'
import { tr } from '#i18n/locale.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { Organisation } from '../../Organisation.ts'
import type { FieldPunchDetails } from '../rules/schedule.ts'

interface SitePhotosView {
  urls: readonly string[]
  isLoading: boolean
  error: string
  /** Asking again would bring nothing else. */
  isFinal: boolean
}

const blank: SitePhotosView = { urls: [], isLoading: false, error: '', isFinal: false }

const timeoutMs = 120_000

/** No later try changes these answers. */
const finalStatuses = [403, 404]

class PhotoRefused extends Error {
  constructor(
    text: string,
    readonly isFinal = false,
  ) {
    super(text)
  }
}

async function refusalOf(reply: Response) {
  const body = parseJson(await reply.text())
  const { errorCode, retryable } = isRecord(body) ? body : {}
  // An explicit retryable: false is final at any status, and 403 or 404 is final even with
  // retryable: true. A 500 without that field may be tried again.
  const isFinal = retryable === false || finalStatuses.includes(reply.status)
  if (errorCode === 'PHOTO_MISSING')
    return new PhotoRefused(tr('现场照片已丢失，请联系管理员核实记录'), isFinal)
  if (errorCode === 'PHOTO_INTERNAL_ERROR')
    return new PhotoRefused(tr('照片服务异常，请联系管理员核实'), isFinal)
  return new PhotoRefused(tr('现场照片读取失败，请重试或联系管理员'), isFinal)
}

/** The photos of a punch that was made away from the office. */
export class SitePhotos extends Store<SitePhotosView> {
  #over = new AbortController()

  constructor(
    private readonly organisation: Organisation,
    private readonly field: FieldPunchDetails,
    private readonly clock: Clock = systemClock,
  ) {
    super(blank)
  }

  readonly whileShown = () => {
    // An aborted controller can't be used again, so each showing needs a fresh one.
    this.#over = new AbortController()
    return () => {
      this.#over.abort()
      // This must come before the change to blank, since #letGo reads the URLs from the snapshot.
      this.#letGo()
      this.change(blank)
    }
  }

  /** All together, or none. */
  load = async () => {
    const { isFinal, isLoading } = this.snapshot()
    if (isLoading || isFinal) return
    // Taken once, so a load from an earlier showing still sees its own signal aborted after
    // whileShown has set a new controller.
    const { signal } = this.#over
    this.change({ isLoading: true, error: '' })
    try {
      const files: Blob[] = []
      // The files come one after another, and URLs are made only after the last: if the third of
      // five fails, there is nothing to revoke.
      for (const { id } of this.field.photos) files.push(await this.#fetch(id, signal))
      if (signal.aborted) return
      // The URLs of an earlier load are revoked before the view forgets them, or they would hold
      // their files in memory.
      this.#letGo()
      this.change({ urls: files.map((file) => URL.createObjectURL(file)), isLoading: false })
    } catch (error) {
      if (signal.aborted) return
      const refused = error instanceof PhotoRefused ? error : undefined
      const text = refused?.message ?? tr('现场照片读取失败，请重试或联系管理员')
      this.change({ isLoading: false, error: text, isFinal: refused?.isFinal ?? false })
    }
  }

  /**
   * The urls stay in place; the error alone brings the load button back beside the pictures.
   */
  notShown = () => this.change({ error: tr('现场照片无法显示，请重试或联系管理员') })

  async #fetch(photo: string, wanted: AbortSignal) {
    const { path, signIn } = this.organisation
    const auth = signIn.isCurrent() ? signIn.ctl.httpAuth() : undefined
    if (!auth) throw new PhotoRefused(tr('请先登录'))
    const [field, file] = [this.field.id, photo].map(encodeURIComponent)
    const url = `${auth.base}${path}/attendance/field/${field}/files/${file}`
    const headers = { authorization: `Bearer ${auth.token}` }
    const request = { headers, redirect: 'error', signal: wanted } as const
    const reply = await fetchPatiently(url, request, timeoutMs, this.clock)
    if (!reply.ok) throw await refusalOf(reply)
    return reply.blob()
  }

  #letGo() {
    for (const url of this.snapshot().urls) URL.revokeObjectURL(url)
  }
}
