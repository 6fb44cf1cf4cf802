import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import type { NativePlatform } from '#platform/native.ts'
import { errorMessage } from '#relay/errors.ts'
import type { AppVersionInfo } from '#relay/http/RelayReads.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import { isVersionNewer } from '#shared/hosts/versions.ts'
import { filledText } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { isHttpUrl } from '#shared/text/autolinks.ts'
import { parseUrl } from '#shared/text/links.ts'
import { Over } from '#ui/layers/Over.tsx'

const longAbsenceMs = 30_000
const checkedLatelyMs = 15_000
/** The one whose number can't be read. */
const unreadableVersion = '3.3.1'

/** The newest release as the relay tells it. */
export interface AppUpdateInfo {
  /** Empty where the relay names none. */
  version: string
  /** The app may not be used any longer without it. */
  force: boolean
  notes?: string
  /** Of the package. */
  url?: string
  /** For reading about it. */
  homepage?: string
}

interface Download {
  received: number
  /** 0 while it isn't known. */
  total: number
  bytesPerSecond: number
}

interface View {
  /** The installed version, once it is read. */
  version?: string
  release?: AppUpdateInfo
  isChecking: boolean
  download?: Download
  /** How the last check or update went, translated. */
  message?: string
}

export interface AppUpdateParts {
  ctl: Pick<MultiNodeController, 'checkAppUpdate' | 'httpAuth' | 'onPrimaryChanged' | 'onStatus' | 'status'>
  clock: Clock
  platform: NativePlatform | undefined
  readVersion: () => Promise<string | undefined>
  onAppActiveChange: (listener: (active: boolean) => void) => () => void
  install: (url: string, onProgress: (received: number, total: number) => void) => Promise<void>
  /** Opens a page beside the app. */
  open: (url: string) => void
  /** Tells, wherever the user is by now. */
  tell: (text: string) => void
}

const readRelease = (
  { version, force, notes, url, homepage }: AppVersionInfo,
  relay: string | undefined,
): AppUpdateInfo => ({
  version: filledText(version) ?? '',
  force: force === true,
  notes: filledText(notes),
  url: packageAddress(url, relay),
  homepage: webAddress(homepage),
})

const webAddress = (value: unknown) => (typeof value === 'string' && isHttpUrl(value) ? value : undefined)

/** What is installed comes encrypted, or from the relay itself. */
function packageAddress(value: unknown, relay: string | undefined) {
  const url = parseUrl(webAddress(value) ?? '')
  const isOfRelay = relay !== undefined && url?.origin === parseUrl(relay)?.origin
  return url?.protocol === 'https:' || isOfRelay ? url?.href : undefined
}

/** The release, where it is newer than the app that runs. */
export const newerRelease = ({ version, release }: Pick<View, 'version' | 'release'>) =>
  version && release && isVersionNewer(release.version, version) ? release : undefined

/** Finds the newest release of the app on Android, offers it, and installs it. */
export class AppUpdate extends Store<View> {
  /** The question whether to update now. */
  readonly offer = new Over()
  #isAsking = false
  #askedAt = 0
  #offered: string | undefined
  /** How many places show how a download goes. */
  #inSight = 0

  constructor(private readonly parts: AppUpdateParts) {
    super({ isChecking: false })
  }

  /** Elsewhere than on Android the app comes up to date by itself. */
  protected override whileHeard() {
    const { ctl, platform, onAppActiveChange, readVersion, clock } = this.parts
    void readVersion()
      .catch(() => undefined)
      .then((version) => {
        this.change({ version: version || unreadableVersion })
        this.#offer()
      })
    if (platform !== 'android') return () => {}
    let wasOnline = this.#isOnline
    let leftAt: number | undefined
    const stops = [
      ctl.onPrimaryChanged(() => void this.#look()),
      ctl.onStatus(() => {
        if (wasOnline || !this.#isOnline) return
        wasOnline = true
        void this.#look()
      }),
      onAppActiveChange((active) => {
        const now = clock.now()
        if (!active) leftAt = now
        else if (leftAt !== undefined && now - leftAt >= longAbsenceMs) void this.#look(true)
        else if (now - this.#askedAt >= checkedLatelyMs) void this.#look()
      }),
    ]
    void this.#look()
    return () => {
      for (const stop of stops) stop()
    }
  }

  get #isOnline() {
    const { status } = this.parts.ctl
    return isLinked(status)
  }

  async #look(isAfterAbsence = false) {
    if (this.#isAsking || this.snapshot().download) return
    this.#isAsking = true
    this.#askedAt = this.parts.clock.now()
    const info = await this.parts.ctl.checkAppUpdate()
    this.#isAsking = false
    if (!info) return
    const release = this.#read(info)
    // What was said of the release before doesn't hold for the next.
    if (release.version !== this.snapshot().release?.version) this.change({ message: undefined })
    this.change({ release })
    this.#offer(isAfterAbsence)
  }

  #read = (info: AppVersionInfo) => readRelease(info, this.parts.ctl.httpAuth()?.base)

  /** Each release is offered once, and again to whoever has been away, or if it is forced by now. */
  #offer(isAgain = false) {
    const found = newerRelease(this.snapshot())
    if (this.parts.platform !== 'android' || !found) return
    if (found.version === this.#offered && !isAgain && !found.force) return
    this.#offered = found.version
    if (!this.offer.snapshot().now) this.offer.open(true)
  }

  /** A forced one can't be put off; the download of another goes on unseen. */
  mayWait = () => !this.snapshot().release?.force

  /** Somebody sees how a download goes; the answer ends that. */
  watch = () => {
    this.#inSight++
    return () => {
      this.#inSight--
    }
  }

  /** The user asks for news. */
  check = async () => {
    if (this.parts.platform !== 'android' || this.snapshot().isChecking) return
    this.change({ isChecking: true, message: undefined })
    const info = await this.parts.ctl.checkAppUpdate()
    this.change({ isChecking: false })
    if (!info) return this.change({ message: tr('网络不太好,稍后再试') })
    this.change({ release: this.#read(info) })
    const found = newerRelease(this.snapshot())
    const news = found && tr('发现新版本 v') + found.version + (found.force ? tr('（强制更新）') : '')
    const none = this.snapshot().release?.version ? '已是最新版本。' : '已是最新版本（后台未配置更新）。'
    this.change({ message: news ?? tr(none) })
    this.#offer()
  }

  doUpdate = async () => {
    const { clock, install, open } = this.parts
    const { download, release } = this.snapshot()
    if (download || !release) return
    if (!release.url) {
      if (!release.homepage) return this.change({ message: tr('更新失败:') + tr('没有可用的安装包地址') })
      open(release.homepage)
      return this.change({ message: tr('已打开下载页，请获取对应平台的安装包。') })
    }
    const startedAt = clock.now()
    const show = (received: number, total: number) => {
      const seconds = Math.max(0.001, (clock.now() - startedAt) / 1000)
      this.change({ download: { received, total, bytesPerSecond: received / seconds } })
    }
    show(0, 0)
    this.change({ message: release.force ? tr('正在下载安装包…（请留在此页）') : undefined })
    try {
      await install(release.url, show)
      this.change({ message: tr('下载完成,请在系统安装界面确认安装。') })
    } catch (error) {
      const message = tr('更新失败:') + tr(errorMessage(error))
      this.change({ message })
      if (!this.#inSight) this.parts.tell(message)
    }
    this.change({ download: undefined })
  }
}

/** "1.5MB" from a megabyte on, else "512KB". */
export function formatDownloadSize(bytes: number) {
  const kib = bytes / 1024
  return kib >= 1024 ? `${(kib / 1024).toFixed(1)}MB` : `${Math.max(0, Math.round(kib))}KB`
}
