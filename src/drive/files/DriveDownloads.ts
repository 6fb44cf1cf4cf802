import { throwNetworkError } from '#files/networkError.ts'
import { Downloads } from '#files/phone/Downloads.ts'
import { openDownloadSink } from '#files/phone/downloadSink.ts'
import { readStreamInChunks } from '#files/phone/readStream.ts'
import { tr } from '#i18n/locale.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import { timedRequest } from '#relay/http/timedRequest.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { stopIfAborted } from '#shared/aborted.ts'
import { isShareCancelled } from '#ui/texts/share.ts'
import { drivePaths, signedAddress } from './drivePaths.ts'
import type { DriveFile } from './records.ts'

const limitMs = 30 * 60_000

/** Files on their way from the drive to this phone. */
export class DriveDownloads extends Downloads {
  constructor(
    private readonly signIn: Pick<SignedIn, 'ask' | 'ctl' | 'isCurrent'>,
    private readonly clock: Clock = systemClock,
    private readonly openSink = openDownloadSink,
  ) {
    super()
  }

  /** Brings a file, and tells how that goes. */
  async download(file: DriveFile, conv: string | undefined, say: (text: string) => void) {
    const { id, name } = file
    const wanted = { key: `${conv ?? ''} ${id}`, name }
    await this.bring(wanted, async (progress, signal) => {
      const answer = await this.signIn.ask('GET', `${drivePaths(conv).file(id)}/url`, { as: 'oa' })
      if (!answer) return
      if (!answer.ok) throw new Error(answer.error)
      const url = signedAddress(answer.ok.url, this.signIn.ctl.httpAuth()?.base)
      if (!url) throw new Error(tr('下载失败'))
      say(`${tr('开始下载')} ${name}`)
      await this.#fetch(url, file, progress, signal)
    }).catch((error) => say(isShareCancelled(error) ? '' : errorMessage(error)))
  }

  #fetch(url: string, { name, size }: DriveFile, progress: (percent: number) => void, wanted: AbortSignal) {
    const shouldAbort = () => wanted.aborted
    const sink = this.openSink(name, { shouldAbort })
    const bring = async (signal: AbortSignal) => {
      const reply = await fetch(url, { signal })
      if (!reply.ok || !reply.body) throw new Error(`${tr('下载失败')} (HTTP ${reply.status})`)
      const total = Number(reply.headers.get('content-length')) || size
      const report = (bytes: number) => progress(Math.min(99, Math.floor((bytes / Math.max(1, total)) * 100)))
      const check = () => stopIfAborted(shouldAbort)
      await readStreamInChunks(reply, sink.write, check, report, tr('下载失败'))
      await sink.finish()
    }
    return timedRequest(this.clock, limitMs, bring, wanted).catch(async (error: unknown) => {
      await sink.discard()
      throwNetworkError(error)
    })
  }
}

export const driveDownloadsFor = perSignIn(
  (_: MultiNodeController, _account, signIn) => new DriveDownloads(signIn),
)
