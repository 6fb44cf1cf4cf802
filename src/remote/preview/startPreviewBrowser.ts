import type { PreviewProxyEvents } from '#platform/plugins/previewProxy.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import type { PreviewTarget } from './previewTarget.ts'
import {
  listenToProxy,
  localProxy,
  type PreviewHandle,
  requiredPlugin,
  type TunnelController,
} from './previewTunnel.ts'
import { deliverTcpNotice } from './tunnelNotices.ts'

interface Visit {
  onNav?(url: string, title: string): void
  /** Somebody closed the window. */
  onClose?(): void
}

/** Opens a browser window whose every connection begins at the computer. There is one tunnel at a time. */
export async function startPreviewBrowser(
  ctl: TunnelController,
  host: string,
  target: PreviewTarget,
  { onNav, onClose }: Visit = {},
): Promise<PreviewHandle> {
  const plugin = requiredPlugin()
  const { port } = await plugin.startForwardProxy({ port: target.mirrorPort })
  const computer = computerOf(ctl, host)
  let url = target.httpOrigin + target.initialPath
  /** The computer puts what belongs to one connection back in order. */
  const sequences = new Map<string, number>()
  const next = (tcpId: string) => {
    const seq = (sequences.get(tcpId) ?? -1) + 1
    sequences.set(tcpId, seq)
    return seq
  }

  const unwatch = ctl.watchHost(host, {
    tcp: (notice) => {
      const ended = deliverTcpNotice(plugin, notice)
      if (ended) sequences.delete(ended)
    },
  })
  let unlisten = async () => {}
  const stop = async () => {
    unwatch()
    await unlisten()
    sequences.clear()
    await plugin.closeBrowser().catch(() => {})
    await plugin.clearProxy().catch(() => {})
    await plugin.stopForwardProxy().catch(() => {})
  }
  const openBrowser = () => plugin.openBrowser({ url })

  try {
    unlisten = await listenToProxy(plugin, {
      tcpopen: ({ tcpId, host, port }: PreviewProxyEvents['tcpopen']) => {
        sequences.set(tcpId, 0)
        computer
          .command('tcp.open', { tcpId, host, port, seq: 0 })
          .catch(() => {
            sequences.delete(tcpId)
            return plugin.tcpClose({ tcpId })
          })
          .catch(() => {})
      },
      tcpdata: ({ tcpId, dataBase64 }) => {
        computer.command('tcp.send', { tcpId, dataBase64, seq: next(tcpId) }).catch(() => {})
      },
      tcpclose: ({ tcpId }) => {
        computer.command('tcp.close', { tcpId, seq: next(tcpId) }).catch(() => {})
        sequences.delete(tcpId)
      },
      browsernav: ({ url: address = '', title = '' }) => {
        if (address) url = address
        onNav?.(address, title)
      },
      browserclose: () => onClose?.(),
    })
    const bypass = [ctl.relayHost(), 'localhost', localProxy, '::1'].filter((name) => name !== null)
    await plugin.setProxy({ host: localProxy, port, bypass })
    await openBrowser()
  } catch (error) {
    await stop()
    throw error
  }
  return { url, port, guard: '', target, native: true, reopen: openBrowser, stop }
}
