/*
 * Gets one file of a drive onto the phone in two steps: it asks the relay for the file's address,
 * then gives that address to `fetchToPhone` with the clock, the sink and the progress and abort
 * signal that `bring` hands in. What is thrown on the way ends in one catch, which turns it into
 * text for `say`.
 */
import { Downloads } from '#files/phone/Downloads.ts'
import { openDownloadSink } from '#files/phone/downloadSink.ts'
import { fetchToPhone } from '#files/phone/fetchToPhone.ts'
import { tr } from '#i18n/locale.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isShareCancelled } from '#ui/texts/share.ts'
import { drivePaths, signedAddress } from './drivePaths.ts'
import type { DriveFile } from './records.ts'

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
    // Group and file id together make the key, so the same id from a group and from the own drive
    // are two downloads. Without a group `f1` becomes ` f1`.
    const wanted = { key: `${conv ?? ''} ${id}`, name }
    await this.bring(wanted, async (progress, signal) => {
      const answer = await this.signIn.ask('GET', `${drivePaths(conv).file(id)}/url`, { as: 'oa' })
      if (!answer) return
      if (!answer.ok) throw new Error(answer.error)
      const url = signedAddress(answer.ok.url, this.signIn.ctl.httpAuth()?.base)
      if (!url) throw new Error(tr('下载失败'))
      // Said once there is an address, so a file that the relay refuses is not announced as
      // started.
      say(`${tr('开始下载')} ${name}`)
      const { clock, openSink } = this
      await fetchToPhone(url, file, { clock, signal, progress, openSink })
    }).catch((error) => say(isShareCancelled(error) ? '' : errorMessage(error)))
  }
}

export const driveDownloadsFor = perSignIn(
  (_: MultiNodeController, _account, signIn) => new DriveDownloads(signIn),
)
