/*
 * Collects what requests tell about the device: the platform, the App Store country and the iOS
 * bundle id. The two loaders read from native code within a time limit and store what passes their
 * checks in the instance, and the hints are built from whatever is stored at that moment. A
 * request made before loading has finished therefore simply carries fewer hints.
 */
import { readAppInfo } from '#platform/appInfo.ts'
import { type Clock, inTime, systemClock } from '#platform/clock.ts'
import { nativePlatform } from '#platform/native.ts'
import { type StoreKitPlugin, storeKitPlugin } from '#platform/plugins/storeKit.ts'
import { type ClientHints, collectHints, requestHintsHeader } from '#shared/account/requestHints.ts'
import { isRecord } from '#shared/records.ts'
import { errorMessage } from '../errors.ts'

type Storefront =
  | { countryCode: string; cause?: undefined }
  | {
      /**
       * Tells a caller why there is no country; the loader resolves with one of these for a failed
       * store call instead of rejecting.
       */
      cause: 'not-ios' | 'empty' | 'invalid' | 'failed' | 'timeout'
      detail?: string
      countryCode?: undefined
    }

type AppStore = Pick<StoreKitPlugin, 'storefront'>

interface Device {
  platform: 'ios' | 'android' | 'web'
  appStore(): AppStore | undefined
  appInfo(): Promise<{ id: string } | undefined>
  clock: Clock
}

const bundleIdTimeoutMs = 1200
const storefrontTimeoutMs = 1500
const bundleIdMaxLength = 100

/** What a request may tell the relay about this device. */
export class DeviceHints {
  /** The country of the App Store account, once it has been read. */
  storefrontCountry: string | undefined
  #iosBundleId: string | undefined
  #bundleIdRead: Promise<void> | undefined
  #storefrontRead: Promise<Storefront> | undefined

  constructor(private readonly device: Device) {}

  get clientPlatform() {
    return this.device.platform
  }

  requestHints(): ClientHints {
    // Spreading an undefined `bid` adds nothing, so the field is absent until an id has been
    // accepted.
    const bid = this.#iosBundleId
    return { ...collectHints(this.device.platform, this.storefrontCountry), ...(bid && { bid }) }
  }

  deviceHintsHeader = () => requestHintsHeader(this.requestHints())

  /** Settles when the bundle id is known, or when it takes too long. */
  async loadBundleId(): Promise<void> {
    const { platform, clock } = this.device
    if (platform !== 'ios' || this.#iosBundleId) return
    // Callers share the read under way. The field is cleared afterwards, so a read that failed or
    // ran out of time can be tried again, while a stored id ends the method earlier.
    this.#bundleIdRead ??= inTime(clock, bundleIdTimeoutMs, this.#readBundleId(), undefined).finally(() => {
      this.#bundleIdRead = undefined
    })
    return this.#bundleIdRead
  }

  async #readBundleId() {
    const info = await this.device.appInfo().catch(() => undefined)
    const id = String(info?.id ?? '')
    // Needs at least two parts joined by dots: 'com.example' passes, 'example' and 'com..example'
    // don't. A failed read leaves an empty string, which fails too.
    const isValid = id.length <= bundleIdMaxLength && /^[A-Za-z0-9-]+(\.[A-Za-z0-9-]+)+$/.test(id)
    if (isValid) this.#iosBundleId = id
  }

  async loadStorefront(
    timeoutMs = storefrontTimeoutMs,
    store: AppStore | undefined = this.device.appStore(),
  ): Promise<Storefront> {
    if (this.device.platform !== 'ios') return { cause: 'not-ios' }
    const timeout = { cause: 'timeout', detail: `${timeoutMs}ms` } as const
    // The limit ends the waiting, not the reading. A country that arrives late is still stored and
    // appears in later hints, even though this caller was told of a timeout.
    return inTime<Storefront>(this.device.clock, timeoutMs, this.#readStorefront(store), timeout)
  }

  async #readStorefront(store: AppStore | undefined): Promise<Storefront> {
    let countryCode: unknown
    try {
      // A missing store plugin leaves the value undefined, which is reported as 'empty', not
      // 'failed'.
      countryCode = (await store?.storefront())?.countryCode
    } catch (error) {
      const detail = [isRecord(error) && error.code, errorMessage(error)].filter(Boolean).join(': ')
      return { cause: 'failed', detail: detail.slice(0, 200) }
    }
    if (countryCode == null || countryCode === '') return { cause: 'empty' }
    if (typeof countryCode !== 'string' || !/^[A-Z]{3}$/.test(countryCode)) {
      return { cause: 'invalid', detail: String(countryCode).slice(0, 16) }
    }
    this.storefrontCountry = countryCode
    return { countryCode }
  }

  /** Reads the store's country once for everyone who asks meanwhile. */
  async loadStorefrontCountry(timeoutMs?: number): Promise<Storefront> {
    // The time limit of the first caller holds for those who join while the read is running;
    // theirs is ignored.
    this.#storefrontRead ??= this.loadStorefront(timeoutMs).finally(() => {
      this.#storefrontRead = undefined
    })
    return this.#storefrontRead
  }
}

/** This very device. */
export const deviceHints = new DeviceHints({
  platform: nativePlatform ?? 'web',
  appStore: storeKitPlugin,
  appInfo: readAppInfo,
  clock: systemClock,
})
