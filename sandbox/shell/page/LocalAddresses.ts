/** What a local address answers; nothing means that there is none. */
type Answer = Blob | undefined
type Source = (path: string, query: URLSearchParams) => Answer | Promise<Answer>

interface Asked {
  url: string
  range?: string
}

/**
 * Addresses that the shell answers itself instead of the network, as a phone's web view does for its files:
 * `addresses.add('/_tovra_media/', (path) => thumbnail(path))`. They work offline and in parts.
 */
export class LocalAddresses {
  readonly #sources = new Map<string, Source>()
  /** Settles once the page gets answers. */
  ready: Promise<unknown> = Promise.resolve()

  add(prefix: string, source: Source) {
    this.#sources.set(prefix, source)
  }

  takeOver() {
    this.ready = this.#register()
  }

  async #register() {
    const { serviceWorker } = navigator
    serviceWorker.addEventListener('message', ({ data, ports }) => {
      void this.#answer(data as Asked).then((answer) => ports[0]?.postMessage(answer))
    })
    serviceWorker.startMessages()
    const controlled = new Promise((resolve) =>
      serviceWorker.addEventListener('controllerchange', resolve, { once: true }),
    )
    await serviceWorker.register('/sandbox/shell/worker.js', { scope: '/' })
    if (!serviceWorker.controller) await controlled
  }

  /** What stands at a local address. */
  async find(url: string): Promise<Answer> {
    const { pathname, searchParams } = new URL(url, location.origin)
    const prefix = [...this.#sources.keys()].find((start) => pathname.startsWith(start))
    const path = decodeURIComponent(pathname.slice(prefix?.length ?? 0))
    return prefix === undefined ? undefined : this.#sources.get(prefix)!(path, searchParams)
  }

  async #answer({ url, range }: Asked) {
    const whole = await this.find(url)
    if (!whole) return { status: 404 }
    const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(range ?? '') ?? partInAddress.exec(url) ?? []
    if (from === undefined) return { status: 200, body: whole, headers: described(whole, whole.size) }
    const start = Number(from)
    const end = Math.min(whole.size, to ? Number(to) + 1 : whole.size)
    if (start >= end) return { status: 416, headers: { 'content-range': `bytes */${whole.size}` } }
    const headers = {
      ...described(whole, end - start),
      'content-range': `bytes ${start}-${end - 1}/${whole.size}`,
    }
    return { status: 206, body: whole.slice(start, end, whole.type), headers }
  }
}

/** Where a web view keeps back the usual header, the address tells the part. */
const partInAddress = /[?&]start=(\d+)&end=(\d+)$/

const described = ({ type }: Blob, length: number) => ({
  'accept-ranges': 'bytes',
  'access-control-allow-origin': '*',
  'content-length': String(length),
  'content-type': type || 'application/octet-stream',
})
