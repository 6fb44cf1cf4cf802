import { definedFields } from '../definedFields.ts'

/** What a quote tells of the media in the message that it quotes. */
interface QuotedMedia {
  kind?: string
  fileId?: string
  name?: string
  thumb?: string
  durationMs?: number
  mediaExpired?: boolean
  mediaExpiresAt?: number
}

export interface MediaPreviewShape {
  shape: 'image' | 'video' | 'voice' | 'file'
  name: string
  /** The chat file to show small. */
  thumbId?: string
  /** From which the bars of a voice message are drawn. */
  seed?: string
  durationMs?: number
}

/** How media is drawn in little; nothing when it is gone. */
export function mediaPreviewShape(
  media: QuotedMedia | undefined,
  now = Date.now(),
): MediaPreviewShape | undefined {
  if (!media?.fileId || media.mediaExpired) return undefined
  const { kind, fileId, name = '', thumb, durationMs, mediaExpiresAt } = media
  if (Number.isFinite(mediaExpiresAt) && Number(mediaExpiresAt) <= now) return undefined
  if (kind === 'image') return { shape: kind, thumbId: fileId, name }
  const length = Number(durationMs) || 0
  if (kind === 'video') {
    return definedFields({ shape: kind, thumbId: thumb || undefined, name, durationMs: length })
  }
  if (kind === 'voice') return { shape: kind, seed: fileId, name, durationMs: length }
  return { shape: 'file', name }
}
