import { fetchPatiently } from '#files/relay/fetchPatiently.ts'
import { revokeLater } from '#people/faces/revokeLater.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'

const timeoutMs = 120_000

type SignIn = Pick<
  SignedIn<Pick<MultiNodeController, 'account' | 'httpAuth' | 'username'>>,
  'ctl' | 'isCurrent'
>

/** A file of an approval, fetched when it is first wanted and kept until it is let go. */
export class AttachedFile {
  readonly #path: string
  #wanted = new AbortController()
  #loading: Promise<Blob | undefined> | undefined
  #file: Blob | undefined
  #url = ''

  constructor(
    private readonly signIn: SignIn,
    approval: string,
    file: string,
    private readonly clock: Clock = systemClock,
  ) {
    this.#path = `/app/oa/approvals/${encodeURIComponent(approval)}/files/${encodeURIComponent(file)}`
  }

  /** The file, or nothing when it can't be had now; then the next one who asks tries again. */
  load = async (): Promise<Blob | undefined> => {
    if (!this.signIn.isCurrent()) this.letGo()
    const { signal } = this.#wanted
    this.#loading ??= this.#download(signal).catch(() => undefined)
    const file = await this.#loading
    if (signal.aborted) return
    if (!file) this.#loading = undefined
    this.#file = file
    return file
  }

  /** An address of the file, for as long as it is kept. */
  address = () => {
    if (!this.#url && this.#file) this.#url = URL.createObjectURL(this.#file)
    return this.#url
  }

  letGo = () => {
    this.#wanted.abort()
    this.#wanted = new AbortController()
    revokeLater(this.#url)
    this.#url = ''
    this.#file = undefined
    this.#loading = undefined
  }

  async #download(wanted: AbortSignal) {
    const { ctl, isCurrent } = this.signIn
    const auth = isCurrent() ? ctl.httpAuth() : undefined
    if (!auth) return
    const headers = { authorization: `Bearer ${auth.token}` }
    const request = { headers, signal: wanted }
    const reply = await fetchPatiently(auth.base + this.#path, request, timeoutMs, this.clock)
    const file = reply.ok ? await reply.blob() : undefined
    return isCurrent() ? file : undefined
  }
}

const pictures = /\.(?:png|jpe?g|gif|webp|bmp|hei[cf]|avif)$/i
const videos = /\.(?:mp4|m4v|mov|webm)$/i

/** How an attachment is shown in full. */
export function attachmentKind(name: string, isPictureField: boolean) {
  if (isPictureField || pictures.test(name)) return 'image'
  return videos.test(name) ? 'video' : 'document'
}
