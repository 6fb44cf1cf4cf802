import { lastingAuth } from '#files/relay/chatFiles.ts'
import { uploadImFile } from '#files/relay/uploadImFile.ts'
import { tr } from '#i18n/locale.ts'
import { type AlbumPick, pickedFromAlbum } from '#media/picker/handles/albumPick.ts'
import { albumPicture } from '#media/picker/handles/albumPicture.ts'
import type { PickedMedia } from '#media/picker/handles/PickedMedia.ts'
import { openMediaPicker } from '#media/picker/openMediaPicker.ts'
import { pickerPreset } from '#media/picker/options/pickerOptions.ts'
import type { HttpAuth } from '#relay/link.ts'
import { definedFields } from '#shared/definedFields.ts'
import { mimeForSave } from '#shared/files/mediaTypes.ts'

/** A file that goes along with a task or comment that isn't sent yet. */
export interface DraftAttachment {
  name: string
  kind: 'image' | 'video' | 'file'
  /** Address of a small picture of it, until it is released. */
  thumb?: string
  size?: number
  /** From which it can be had again in a later run of the app. */
  origin?: AlbumPick | File
  release(): void
  /** Gives the id that the relay has for it. */
  upload(signal: AbortSignal, onProgress: (percent: number) => void): Promise<string>
}

interface Auth {
  httpAuth(): HttpAuth | null
}

type Content = Parameters<typeof uploadImFile>[0]['file']

async function upload(
  ctl: Auth,
  file: Content,
  name: string,
  signal: AbortSignal,
  onProgress: (percent: number) => void,
) {
  const result = await uploadImFile({
    auth: lastingAuth(ctl),
    file,
    name,
    signal,
    onProgress: (sent, total) => onProgress(Math.round((100 * sent) / Math.max(1, total))),
  })
  if (result.ok) return result.id
  throw new Error(result.error || tr('上传失败'))
}

/** Not every browser knows the photos of phones, and file managers may call everything a stream of bytes. */
function kindOf({ name, type }: File) {
  const isMedia = /^(?:image|video|audio)\//i
  const mime = (isMedia.test(type) ? type : mimeForSave(name)).toLowerCase()
  return mime.startsWith('image/') ? 'image' : mime.startsWith('video/') ? 'video' : 'file'
}

/** An address for the file itself, and what gives it back. */
function picture(file: Blob | undefined) {
  const url = file && URL.createObjectURL(file)
  return { url, free: () => void (url && URL.revokeObjectURL(url)) }
}

export function fileAttachment(ctl: Auth, file: File): DraftAttachment {
  const kind = kindOf(file)
  const { url, free } = picture(kind === 'image' ? file : undefined)
  return definedFields({
    name: file.name,
    kind,
    thumb: url,
    size: file.size,
    origin: file,
    release: free,
    upload: (signal: AbortSignal, onProgress: (percent: number) => void) =>
      upload(ctl, file, file.name, signal, onProgress),
  })
}

function pickedAttachment(ctl: Auth, item: PickedMedia, shown?: Blob): DraftAttachment {
  const { album, file, kind, name, size, thumbUrl } = item
  const { url, free } = picture(shown ?? (kind === 'image' && !thumbUrl ? file : undefined))
  return definedFields({
    name,
    kind,
    thumb: thumbUrl ?? url,
    size,
    origin: album ?? file,
    release() {
      free()
      item.release()
    },
    async upload(signal: AbortSignal, onProgress: (percent: number) => void) {
      const cancel = () => item.cancel()
      signal.addEventListener('abort', cancel, { once: true })
      try {
        if (file) return await upload(ctl, file, name, signal, onProgress)
        const read = await item.chunkSource()
        if (!read.ok) throw new Error(read.detail || tr('读取失败'))
        return await upload(ctl, read.source, name, signal, onProgress)
      } finally {
        signal.removeEventListener('abort', cancel)
      }
    },
  })
}

/** One that was chosen in an earlier run of the app. */
export async function attachmentFrom(ctl: Auth, origin: AlbumPick | File): Promise<DraftAttachment> {
  if (origin instanceof File) return fileAttachment(ctl, origin)
  const picked = pickedFromAlbum(origin)
  return pickedAttachment(ctl, picked, await albumPicture(picked).catch(() => undefined))
}

/** Lets the user pick photos and videos, or only as many pictures as there is room for. */
export async function pickAttachments(ctl: Auth, imagesRemaining?: number): Promise<DraftAttachment[]> {
  const preset = pickerPreset('im')
  const imagesOnly = imagesRemaining !== undefined && { kinds: 'image' as const, maxImage: imagesRemaining }
  const { cancelled, items } = await openMediaPicker({ ...preset, ...imagesOnly })
  if (cancelled) for (const item of items) item.release()
  return cancelled ? [] : items.map((item) => pickedAttachment(ctl, item))
}
