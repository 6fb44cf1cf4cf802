import { tr } from '#i18n/locale.ts'
import type { PreviewProxyEvents, PreviewProxyPlugin } from '#platform/plugins/previewProxy.ts'
import { errorMessage } from '#relay/errors.ts'
import { type Computer, computerOf } from '#relay/hosts/computerOf.ts'
import { filledText, finiteNumber, isRecord } from '#shared/records.ts'
import { PreviewConnections } from './PreviewConnections.ts'
import { withGuard, withoutGuard } from './previewGuard.ts'
import {
  type Headers,
  previewCookieHeader,
  rewritePreviewLocation,
  rewritePreviewRequestHeaders,
  storePreviewCookies,
} from './previewHeaders.ts'
import { mapToOrigin, type PreviewTarget } from './previewTarget.ts'
import {
  listenToProxy,
  localProxy,
  type PreviewHandle,
  requiredPlugin,
  type TunnelController,
} from './previewTunnel.ts'
import { previewRequestTimeoutMs, readTransferChunks } from './readTransferChunks.ts'
import { deliverSocketNotice, deliverTcpNotice } from './tunnelNotices.ts'

const refusedSocket = { code: 1011, reason: 'tunnel open failed' }

/** Serves a page of the computer on the phone itself, to be shown in a frame. There is one tunnel at a time. */
export async function startPreviewProxy(
  ctl: TunnelController,
  host: string,
  target: PreviewTarget,
): Promise<PreviewHandle> {
  const plugin = requiredPlugin()
  const { port, guard } = await plugin.start({ port: target.mirrorPort })
  const stopPlugin = () => plugin.stop().catch(() => {})
  const page = new ServedPage(plugin, computerOf(ctl, host), target)
  const unwatch = ctl.watchHost(host, page.notices)
  const unlisten = await listenToProxy(plugin, page.events).catch(async (error: unknown) => {
    unwatch()
    await stopPlugin()
    throw error
  })
  return {
    url: `http://${localProxy}:${port}${withGuard(target.initialPath, guard)}`,
    port,
    guard,
    target,
    stop: async () => {
      unwatch()
      await unlisten()
      await stopPlugin()
    },
  }
}

/** Lets the computer do what the page asks the phone for. */
class ServedPage {
  readonly #cookies = new Map<string, string>()
  readonly #sockets = new PreviewConnections()
  readonly #streams = new PreviewConnections()

  constructor(
    private readonly plugin: PreviewProxyPlugin,
    private readonly computer: Computer,
    private readonly target: PreviewTarget,
  ) {}

  readonly notices = {
    ws: (notice: unknown) => {
      const ended = deliverSocketNotice(this.plugin, notice)
      if (ended) this.#sockets.end(ended)
    },
    tcp: (notice: unknown) => {
      const ended = deliverTcpNotice(this.plugin, notice)
      if (ended) this.#streams.end(ended)
    },
  }

  readonly events = {
    http: (request: PreviewProxyEvents['http']) => void this.#answer(request),

    wsopen: ({ wsId, url, protocols }: PreviewProxyEvents['wsopen']) => {
      const { httpOrigin, wsOrigin } = this.target
      const cookie = previewCookieHeader(this.#cookies)
      const request = {
        wsId,
        url: withoutGuard(mapToOrigin(url, wsOrigin)),
        protocols,
        headers: { Origin: httpOrigin, ...(cookie && { Cookie: cookie }) },
      }
      this.#sockets
        .open(wsId, () => this.computer.command('ws.open', request))
        .catch(() => this.plugin.wsClose({ wsId, ...refusedSocket }))
        .catch(() => {})
    },
    wsframe: ({ wsId, text, dataBase64 }: PreviewProxyEvents['wsframe']) =>
      this.#sockets.send(wsId, () => this.computer.command('ws.send', { wsId, text, dataBase64 })),
    wsclose: ({ wsId, code, reason }: PreviewProxyEvents['wsclose']) =>
      this.#sockets.close(wsId, () => this.computer.command('ws.close', { wsId, code, reason })),

    tcpopen: ({ tcpId, host, port }: PreviewProxyEvents['tcpopen']) => {
      this.#streams
        .open(tcpId, () => this.computer.command('tcp.open', { tcpId, host, port }))
        .catch(() => this.plugin.tcpClose({ tcpId }))
        .catch(() => {})
    },
    tcpdata: ({ tcpId, dataBase64 }: PreviewProxyEvents['tcpdata']) =>
      this.#streams.send(tcpId, () => this.computer.command('tcp.send', { tcpId, dataBase64 })),
    tcpclose: ({ tcpId }: PreviewProxyEvents['tcpclose']) =>
      this.#streams.close(tcpId, () => this.computer.command('tcp.close', { tcpId })),
  }

  /** Whatever goes wrong, the page gets an answer. */
  async #answer({ reqId, url, method, headers, bodyBase64 }: PreviewProxyEvents['http']) {
    const { computer, plugin, target } = this
    try {
      if (isForServiceWorker(headers)) throw new Error('Previews have no service workers')
      const request = {
        url: withoutGuard(mapToOrigin(url, target.httpOrigin)),
        method,
        headers: rewritePreviewRequestHeaders(headers, target, previewCookieHeader(this.#cookies)),
        ...(bodyBase64 && { bodyBase64 }),
      }
      const reply = readReply(await computer.command('http.request', request, previewRequestTimeoutMs))
      storePreviewCookies(this.#cookies, reply.setCookies)
      await plugin.respond({
        reqId,
        status: reply.status,
        statusText: reply.statusText,
        headers: rewritePreviewLocation(reply.headers, target, url),
        bodyBase64: reply.transfer
          ? await readTransferChunks(computer, reply.transfer.id, reply.transfer.size)
          : reply.bodyBase64,
      })
    } catch (error) {
      plugin.respondError({ reqId, status: 502, message: tr(errorMessage(error)) }).catch(() => {})
    }
  }
}

/** Such a worker would outlive the tunnel, and read the pages that another computer has at the same port. */
const isForServiceWorker = (headers: Headers) =>
  Object.keys(headers).some((name) => name.toLowerCase() === 'service-worker')

const isText = (value: unknown) => typeof value === 'string'

function readReply(value: unknown) {
  const reply = isRecord(value) ? value : {}
  const status = finiteNumber(reply.status)
  if (status === undefined) throw new Error('电脑端返回了无效响应')
  const headers = isRecord(reply.headers) ? reply.headers : {}
  const id = filledText(reply.xferId)
  return {
    status,
    statusText: filledText(reply.statusText) ?? '',
    headers: Object.fromEntries(Object.entries(headers).filter(([, text]) => isText(text))) as Headers,
    setCookies: Array.isArray(reply.setCookies) ? reply.setCookies.filter(isText) : [],
    /** A large body is fetched piece by piece. */
    transfer: id ? { id, size: finiteNumber(reply.size) ?? 0 } : undefined,
    bodyBase64: filledText(reply.bodyBase64) ?? '',
  }
}
