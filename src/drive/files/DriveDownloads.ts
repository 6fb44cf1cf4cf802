import { throwNetworkError } from '#files/networkError.ts'
import { type DownloadSink, openDownloadSink } from '#files/phone/downloadSink.ts'
import { readStreamInChunks } from '#files/phone/readStream.ts'
import { tr } from '#i18n/locale.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import { timedRequest } from '#relay/http/timedRequest.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { stopIfAborted } from '#shared/aborted.ts'
import { Store } from '#shared/Store.ts'
import { isShareCancelled } from '#ui/texts/share.ts'
import { drivePaths, signedAddress } from './drivePaths.ts'
import type { DriveFile } from './records.ts'

interface DriveDownload {
  key: string
  name: string
  /** How much of it has come, from 0 to 1. */
  frac: number
}

const limitMs = 30 * 60_000

/** Files on their way from the drive to this phone. They come on when the drive is left, each of them once. */
export class DriveDownloads extends Store<{ running: readonly DriveDownload[] }> {
  constructor(
    private readonly signIn: Pick<SignedIn, 'ask' | 'ctl' | 'isCurrent'>,
    private readonly clock: Clock = systemClock,
    private readonly openSink: (name: string) => DownloadSink = (name) =>
      openDownloadSink(name, { shouldAbort: () => !signIn.isCurrent() }),
  ) {
    super({ running: [] })
  }

  /** Brings a file, and tells how that goes. */
  async download(file: DriveFile, conv: string | undefined, say: (text: string) => void) {
    const key = `${conv ?? ''} ${file.id}`
    const { name } = file
    if (this.snapshot().running.some((other) => other.key === key)) return
    this.#show({ key, name, frac: 0 })
    try {
      const answer = await this.signIn.ask('GET', `${drivePaths(conv).file(file.id)}/url`, { as: 'oa' })
      if (!answer) return
      if (!answer.ok) throw new Error(answer.error)
      const url = signedAddress(answer.ok.url, this.signIn.ctl.httpAuth()?.base)
      if (!url) throw new Error(tr('下载失败'))
      say(`${tr('开始下载')} ${name}`)
      await this.#fetch(url, file, key)
    } catch (error) {
      if (!this.signIn.isCurrent()) return
      say(isShareCancelled(error) ? '' : error instanceof Error ? error.message : String(error))
    } finally {
      this.change({ running: this.#without(key) })
    }
  }

  #fetch(url: string, { name, size }: DriveFile, key: string) {
    const sink = this.openSink(name)
    return timedRequest(this.clock, limitMs, async (signal) => {
      const reply = await fetch(url, { signal })
      if (!reply.ok || !reply.body) throw new Error(`${tr('下载失败')} (HTTP ${reply.status})`)
      const total = Number(reply.headers.get('content-length')) || size
      let percent = 0
      const report = (bytes: number) => {
        const next = Math.min(99, Math.floor((bytes / Math.max(1, total)) * 100))
        if (next === percent) return
        percent = next
        this.#show({ key, name, frac: next / 100 })
      }
      const check = () => stopIfAborted(() => !this.signIn.isCurrent())
      await readStreamInChunks(reply, sink.write, check, report, tr('下载失败'))
      await sink.finish()
    }).catch(async (error: unknown) => {
      await sink.discard()
      throwNetworkError(error)
    })
  }

  #show(download: DriveDownload) {
    const { running } = this.snapshot()
    const isKnown = running.some(({ key }) => key === download.key)
    const next = isKnown
      ? running.map((other) => (other.key === download.key ? download : other))
      : [...running, download]
    this.change({ running: next })
  }

  #without = (key: string) => this.snapshot().running.filter((other) => other.key !== key)
}

export const driveDownloadsFor = perSignIn(
  (_: MultiNodeController, _account, signIn) => new DriveDownloads(signIn),
)
