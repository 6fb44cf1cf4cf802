/*
 * Has the phone upload an installed app's package and turns the outcome into an
 * UploadedAttachment.
 */
import { uploadInstalledApk } from '#files/phone/apps/installedApps.ts'
import { tr } from '#i18n/locale.ts'
import { percentOf, type UploadedAttachment } from '#media/upload/uploadAttachment.ts'
import type { HttpAuth } from '#relay/link.ts'
import type { ImFileBody } from '#shared/im/fileBodies.ts'
import type { AppPackage } from './OutgoingFiles.ts'
import type { Transfer } from './Transfers.ts'

interface Upload {
  app: AppPackage
  body: ImFileBody
  /** Tells this upload from others. */
  key: string
  auth: () => HttpAuth | null
  onProgress: (kind: Transfer['kind'], pct: number) => void
}

/** Lets the phone send the package of an installed app. */
export async function uploadSharedApp({
  app,
  auth,
  body,
  key,
  onProgress,
}: Upload): Promise<UploadedAttachment> {
  // Read once, before the phone starts; without a sign-in the phone isn't asked at all.
  const current = auth()
  if (!current) return { ok: false, error: tr('请先登录') }
  const sent = await uploadInstalledApk({
    ...app,
    tag: key,
    auth: current,
    onProgress: (loaded, total) => onProgress('up', percentOf(loaded, total)),
  })
  // The relay's id replaces the local one, and the size that was really sent replaces the one in
  // the body. A failure is passed on unchanged.
  return sent.ok ? { ok: true, body: { ...body, fileId: sent.id, size: sent.size } } : sent
}
