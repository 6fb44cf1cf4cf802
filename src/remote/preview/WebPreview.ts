import { errorMessage } from '#relay/errors.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import { type DevServer, detectDevServers } from './detectDevServers.ts'
import { type PreviewTarget, parsePreviewTarget } from './previewTarget.ts'
import { type PreviewHandle, stopPreviewProxy, type TunnelController } from './previewTunnel.ts'
import { startPreviewBrowser } from './startPreviewBrowser.ts'
import { startPreviewProxy } from './startPreviewProxy.ts'

export type PreviewMode = 'preview' | 'browser'

interface WebPreviewView {
  /** What stands in the address field. */
  address: string
  servers: readonly DevServer[]
  stage: 'idle' | 'starting' | 'live' | 'error'
  error?: string
  /** What is wrong with the address; an open page stays. */
  slip?: string | undefined
  handle?: PreviewHandle
  /** Each one shows the page anew. */
  loads: number
}

const detectMs = 5000

/** The phone can hold one tunnel: the next begins when the last has ended, whoever had it. */
const inTurn = oneAfterAnother()

/** Opens pages through a computer, one after the other. */
export class WebPreview extends Store<WebPreviewView> {
  /** A newer one makes all starts before it obsolete. */
  #start = 0
  /** What the address field names until somebody writes there: the label has neither scheme nor fragment. */
  #named: PreviewTarget | undefined

  constructor(
    private readonly ctl: TunnelController,
    private readonly host: string,
    private readonly mode: PreviewMode,
    private readonly port?: number,
  ) {
    super({ address: port ? String(port) : '', servers: [], stage: 'idle', loads: 0 })
  }

  /** Looks for what there is to see; the answer ends everything. */
  begin = () => {
    const looking = new VisiblePolling(this.#detect, detectMs)
    if (this.mode === 'preview') looking.start()
    if (this.port) this.submit()
    return () => {
      looking.stop()
      this.#start++
      void this.close()
    }
  }

  type = (address: string) => this.change({ address, slip: undefined })

  #target() {
    const { address } = this.snapshot()
    return address === this.#named?.label ? this.#named : parsePreviewTarget(address)
  }

  submit = () => {
    const target = this.#target()
    if (target) return void this.open(target)
    this.change({ slip: '请输入端口、局域网地址或网址，例如 5173 或 192.168.1.5:8080' })
  }

  /** Shows the same page again, or the one that was typed. */
  go = () => {
    const { handle, loads, stage } = this.snapshot()
    if (handle && stage === 'live' && this.#target() === handle.target) this.change({ loads: loads + 1 })
    else this.submit()
  }

  openPort = (port: number) => {
    const target = parsePreviewTarget(String(port))
    if (target) void this.open(target)
  }

  open = (target: PreviewTarget) => {
    const start = ++this.#start
    const isWanted = () => start === this.#start
    this.#name(target)
    this.change({ stage: 'starting', error: undefined, slip: undefined })
    return inTurn(async () => {
      if (isWanted()) await this.#end()
      if (!isWanted()) return
      try {
        const handle = await this.#startTunnel(target)
        if (isWanted()) this.change({ handle, stage: 'live', loads: this.snapshot().loads + 1 })
        else await stopPreviewProxy(handle)
      } catch (error) {
        if (isWanted()) this.change({ stage: 'error', error: errorMessage(error) })
      }
    })
  }

  #name(target: PreviewTarget) {
    this.#named = target
    this.change({ address: target.label })
  }

  close = () => inTurn(this.#end)

  #end = async () => {
    const { handle } = this.snapshot()
    this.change({ handle: undefined })
    await stopPreviewProxy(handle)
  }

  #startTunnel(target: PreviewTarget) {
    if (this.mode === 'preview') return startPreviewProxy(this.ctl, this.host, target)
    return startPreviewBrowser(this.ctl, this.host, target, {
      onNav: (url) => {
        const target = parsePreviewTarget(url)
        if (target) this.#name(target)
      },
      onClose: () => void this.close(),
    })
  }

  #detect = async () => {
    if (this.snapshot().handle) return
    const servers = await detectDevServers(computerOf(this.ctl, this.host))
    if (!sameJson(servers, this.snapshot().servers)) this.change({ servers })
  }
}
