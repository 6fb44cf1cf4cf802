import { chunkSourceToBlob } from '#files/chunkSource.ts'
import { imageDimsOf } from '#files/relay/chatMedia.ts'
import type { UploadTransport } from '#files/relay/imUploadTransport.ts'
import { uploadImFile } from '#files/relay/uploadImFile.ts'
import { tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import type { HttpAuth } from '#relay/link.ts'
import { definedFields } from '#shared/definedFields.ts'
import type { ImFileBody } from '#shared/im/fileBodies.ts'
import { type Attachment, isPickedMedia } from '../picker/handles/attachments.ts'
import { readAttachment } from './readAttachment.ts'
import { uploadVideoPoster } from './uploadVideoPoster.ts'
import { uploadWholeFile } from './uploadWholeFile.ts'

const preparing = ['cloud', 'transcode']
/** How much of a file is through, 0 to 99: the whole is told by its end. */
export const percentOf = (part: number, whole: number) =>
  whole > 0 ? Math.min(99, Math.round((part / whole) * 100)) : 0

const timeoutFor = (size: number) => Math.min(2_700_000, 120_000 + Math.round(size / 200))

export type UploadedAttachment =
  | { ok: true; body: ImFileBody }
  /**
   * Without an error it was cancelled. `notice` says more where the error stands beside the file already; `unanswered`
   * is what nobody has refused.
   */
  | { ok: false; error?: string; notice?: string; unanswered?: true }

interface Upload {
  attachment: Attachment
  /** What is known of the file before. */
  body: ImFileBody
  /** Names the file, so that an upload that broke off goes on. */
  key: string
  auth: () => HttpAuth | null
  signal: AbortSignal
  /** `phase` is what the phone does before anything is sent: "cloud" or "transcode". */
  onProgress: (kind: 'prep' | 'up', pct: number, phase?: string) => void
  /** Hears of a picture that has just been read. */
  onRead: (file: File) => void
  /** Asked when the relay couldn't be had: whether to go on, after whatever pause. */
  mayGoOn?: () => Promise<boolean>
  transport?: UploadTransport
  clock?: Clock
}

/** Brings one file of a message to the relay, with what chats show of it. */
export async function uploadAttachment(upload: Upload): Promise<UploadedAttachment> {
  const { attachment, auth, body, clock, key, mayGoOn, onProgress, onRead, signal, transport } = upload
  if (!auth()) {
    const error = tr('附件尚未上传，请联网后重试；关闭应用后可能需要重新选择')
    return { ok: false, error }
  }
  const unfollow = isPickedMedia(attachment)
    ? attachment.onProgress(({ fraction, phase }) => {
        if (preparing.includes(phase)) onProgress('prep', percentOf(fraction, 1), phase)
      })
    : () => {}
  const read = await readAttachment(attachment).finally(unfollow)
  if (signal.aborted) return { ok: false }
  if (!read.ok) {
    const { error } = read
    return error ? { ok: false, error, notice: `${attachment.name}: ${error}` } : { ok: false }
  }
  const { source } = read
  if (source instanceof File) onRead(source)
  const name = source.name || attachment.name
  const common = {
    auth,
    name,
    signal,
    onProgress: (loaded: number, total: number) => onProgress('up', percentOf(loaded, total)),
    ...definedFields({ clock, mayGoOn, transport }),
  }
  let sent = await uploadImFile({ ...common, file: source, resumeKey: key })
  if (!sent.ok && sent.unsupported) {
    const file = await chunkSourceToBlob(source).catch((error: Error) => error)
    if (file instanceof Error) {
      const error = `${tr('读取文件失败')}: ${file.message}`
      return { ok: false, error, notice: `${name}: ${error}` }
    }
    sent = await uploadWholeFile({ ...common, file, timeoutMs: timeoutFor(source.size) })
  }
  if (!sent.ok) {
    const { aborted, error = tr('上传失败'), unanswered } = sent
    return aborted ? { ok: false } : { ok: false, error, ...(unanswered && { unanswered }) }
  }
  const video = body.voice ? undefined : await uploadVideoPoster(attachment, auth, transport)
  const image = source instanceof File ? await imageDimsOf(source) : undefined
  if (signal.aborted) return { ok: false }
  return {
    ok: true,
    body: { ...body, ...definedFields({ fileId: sent.id, name, size: source.size, video, image }) },
  }
}
