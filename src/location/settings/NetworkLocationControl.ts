import { isAndroid } from '#platform/native.ts'
import { type AmapLocation, amapLocation } from '#platform/plugins/geolocation.ts'
import { randomId } from '#platform/randomId.ts'
import { Store } from '#shared/Store.ts'
import { nativeLocationOptions } from '../fix/nativeAppearance.ts'

interface ConsentView {
  /** The phone has this kind of location, and it can be used. */
  isThere: boolean
  isGranted: boolean
  isBusy: boolean
  /** How the last change went. */
  outcome?: 'changed' | 'failed'
}

const answerMs = 25_000

/** Whether the user lets Wi-Fi and cell towers tell where the phone is; Android's own plug-in keeps that. */
export class NetworkLocationControl extends Store<ConsentView> {
  /** A question to the user that may still stand. */
  #asked: string | undefined

  constructor(private readonly plugin: AmapLocation | undefined = isAndroid ? amapLocation() : undefined) {
    super({ isThere: false, isGranted: false, isBusy: false })
  }

  loadNetworkLocationControl = async () => {
    const status = await this.plugin?.getStatus().catch(() => undefined)
    if (status?.configured) this.change({ isThere: true, isGranted: status.consent === 'granted' })
  }

  /** Reads it anew, for it can be changed elsewhere. */
  refresh = () => this.#alone(async (plugin) => void (await this.#read(plugin)))

  toggle = () =>
    this.#alone(async (plugin) => {
      const wish = !this.snapshot().isGranted
      const requestId = `location-consent-${Date.now()}-${randomId()}`
      this.#asked = requestId
      if ((await this.#read(plugin)) === wish || this.#asked !== requestId) return
      const { consent } = wish
        ? await plugin.requestConsent({ requestId, timeout: answerMs, ...nativeLocationOptions() })
        : await plugin.setConsent({ granted: false })
      this.change({ isGranted: consent === 'granted', outcome: 'changed' })
    })

  /** Takes back a question that still stands. */
  leave = () => {
    const requestId = this.#asked
    this.#asked = undefined
    if (requestId) this.plugin?.cancel({ requestId }).catch(() => {})
  }

  async #read(plugin: AmapLocation) {
    const isGranted = (await plugin.getStatus()).consent === 'granted'
    this.change({ isGranted })
    return isGranted
  }

  async #alone(action: (plugin: AmapLocation) => Promise<void>) {
    if (!this.plugin || this.snapshot().isBusy) return
    this.change({ isBusy: true, outcome: undefined })
    try {
      await action(this.plugin)
    } catch {
      this.change({ outcome: 'failed' })
    }
    this.#asked = undefined
    this.change({ isBusy: false })
  }
}
