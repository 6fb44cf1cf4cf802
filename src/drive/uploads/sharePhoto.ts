/*
 * Gets a photo from the user's drive into a group's files without the place where it was taken.
 * The photo is downloaded and put through withoutPlace first, and that result picks the way: an
 * unchanged file is left to the caller's copy, a changed one is hashed and uploaded from here.
 * Since a failed download ends in an error and not in copy, a photo that nobody could look at
 * stays out of the group.
 */
import { withoutPlace } from '#files/place/withoutPlace.ts'
import { downloadTimeoutMs } from '#files/relay/chatFiles.ts'
import { fetchPatiently } from '#files/relay/fetchPatiently.ts'
import { imUploadTransport, type UploadTransport } from '#files/relay/imUploadTransport.ts'
import { tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import { drivePaths, signedAddress } from '../files/drivePaths.ts'
import { type DriveFile, readDriveReply } from '../files/records.ts'
import { hashFileSha256 } from './hashFileSha256.ts'
import { Senders } from './Senders.ts'
import { uploadDriveFile } from './uploadDriveFile.ts'

interface Parts {
  signIn: Pick<SignedIn, 'ask' | 'ctl' | 'isCurrent'>
  /** Lets the relay copy the photo as it is. */
  copy: () => Promise<Answer | undefined>
  transport?: UploadTransport
}

/** Gives a group a photo of the user's own drive, which keeps the original: others don't learn where it was taken. */
export async function sharePhoto(
  photo: DriveFile,
  conv: string,
  { copy, signIn, transport = imUploadTransport }: Parts,
): Promise<Answer | undefined> {
  const address = await signIn.ask('GET', `${drivePaths().file(photo.id)}/url`, { as: 'oa' })
  if (!address?.ok) return address
  const whole = await fetched(signedAddress(address.ok.url, signIn.ctl.httpAuth()?.base), photo)
  // The status marks this as a refusal, since an answer without one counts as a network failure.
  if (!whole) return { error: tr('下载失败'), status: 200 }
  const file = await withoutPlace(whole)
  // This compares identity, not content: withoutPlace must hand back the very same object when it
  // has nothing to remove.
  if (file === whole) return copy()
  const group = await signIn.ask('GET', drivePaths(conv).root, { as: 'oa' })
  if (!group?.ok) return group
  const isSame = ({ name, size }: DriveFile) => name === photo.name && size === file.size
  // The size is that of the stripped file, as an earlier share would have left it in the group;
  // the original's size wouldn't match.
  if (readDriveReply(group.ok).files.some(isSame)) return { ok: { duplicate: true } }
  const sha256 = await hashFileSha256(file)
  const parts = { signIn, transport, senders: new Senders(3), clock: systemClock }
  return sha256 ? uploadDriveFile({ conv, file, sha256, onProgress() {} }, parts) : undefined
}

async function fetched(url: string | undefined, { name, size }: DriveFile) {
  try {
    const reply = await fetchPatiently(url ?? '', {}, downloadTimeoutMs(size))
    return reply.ok ? new File([await reply.blob()], name) : undefined
  } catch {
    return undefined
  }
}
