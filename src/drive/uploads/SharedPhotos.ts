import { withoutPlace } from '#files/place/withoutPlace.ts'
import { downloadTimeoutMs } from '#files/relay/chatFiles.ts'
import { fetchPatiently } from '#files/relay/fetchPatiently.ts'
import { isForeignPageFile } from '#files/relay/isForeignPageFile.ts'
import { tr } from '#i18n/locale.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import { drivePaths, signedAddress } from '../files/drivePaths.ts'
import { type DriveFile, readDriveReply } from '../files/records.ts'
import { type DriveUploads, driveUploadsFor, type UploadController } from './DriveUploads.ts'

type Outcome = Promise<Answer | undefined>

interface Surroundings {
  /** Lets the relay copy the photo as it is. */
  copy: () => Outcome
  /** Called once the photo will arrive though the app ends. */
  onSafe: () => void
}

/** Gives groups photos of the user's own drive, which keeps the originals: others don't learn where they were taken. */
export class SharedPhotos {
  readonly #running = new Map<string, Outcome>()

  constructor(
    private readonly signIn: Pick<SignedIn, 'ask' | 'ctl'>,
    private readonly uploads: Pick<DriveUploads, 'bring'>,
  ) {}

  /** Whoever asks once more meanwhile gets the same answer. */
  share(photo: DriveFile, conv: string, surroundings: Surroundings): Outcome {
    const key = `${photo.id} ${conv}`
    const running = this.#running.get(key) ?? this.#share(photo, conv, surroundings)
    this.#running.set(key, running)
    return running.finally(() => this.#running.delete(key))
  }

  async #share(photo: DriveFile, conv: string, { copy, onSafe }: Surroundings): Outcome {
    const { ctl, ask } = this.signIn
    const address = await ask('GET', `${drivePaths().file(photo.id)}/url`, { as: 'oa' })
    if (!address?.ok) return address
    const url = signedAddress(address.ok.url, ctl.httpAuth()?.base)
    const whole = url === undefined ? undefined : await fetched(url, photo)
    if (!whole) return { error: tr('下载失败'), status: 200 }
    const file = await withoutPlace(whole)
    if (file === whole) return copy()
    const group = await ask('GET', drivePaths(conv).root, { as: 'oa' })
    if (!group?.ok) return group
    const isSame = ({ name, size }: DriveFile) => name === photo.name && size === file.size
    if (readDriveReply(group.ok).files.some(isSame)) return { ok: { duplicate: true } }
    const ended = this.uploads.bring(file, { conv })
    onSafe()
    return ended
  }
}

/** They go on when their screen is left. */
export const sharedPhotosFor = perSignIn(
  (ctl: UploadController, _account, signIn) => new SharedPhotos(signIn, driveUploadsFor(ctl)),
)

async function fetched(url: string, { name, size }: DriveFile) {
  try {
    const reply = await fetchPatiently(url, {}, downloadTimeoutMs(size))
    const photo = await reply.blob()
    return reply.ok && !(await isForeignPageFile(photo)) ? new File([photo], name) : undefined
  } catch {
    return undefined
  }
}
