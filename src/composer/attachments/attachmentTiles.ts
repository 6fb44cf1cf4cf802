import type { DraftSource } from '#media/viewer/picture/useDraftPicture.ts'
import { formatPlayTime } from '#shared/text/playTime.ts'

/** Something that goes along with a message that isn't sent yet. */
export interface AttachmentTileItem {
  /** Tells it from the others of its composer. */
  key: string
  kind: 'image' | 'video' | 'file'
  name?: string
  /** Address of a small picture of it. */
  thumb?: string
  /** Its extension, where the name doesn't tell it. */
  ext?: string
  size?: number
  durationMs?: number
  uploading?: boolean
  /** How much of it is uploaded, 0 to 100. */
  pct?: number
  /** It could not be uploaded. */
  error?: boolean
  /** The picture in full, for looking at it. */
  source?: DraftSource
}

export function fileExtLabel(name: string) {
  const extension = /\.([a-z\d]{1,5})$/i.exec(name.trim())?.[1]
  return extension?.toUpperCase() ?? 'FILE'
}

const colors: readonly [extensions: string, color: string][] = [
  ['XLS XLSX CSV NUMBERS', '#7fd08a'],
  ['PDF', '#e08585'],
  ['ZIP RAR 7Z TAR GZ', '#8fb6e0'],
  ['DOC DOCX PAGES TXT MD', '#9db8e8'],
  ['PPT PPTX KEY', '#e8b06a'],
]

/** The ground of a kind of file, bright enough for dark letters; none for an unusual one. */
export const fileTypeColor = (ext: string) =>
  colors.find(([extensions]) => extensions.split(' ').includes(ext.toUpperCase()))?.[1]

/** Of a tile or badge that names the kind of a file. */
export function fileLook(ext: string) {
  const background = fileTypeColor(ext)
  return background ? { background, color: 'var(--paper-ink)' } : undefined
}

export const attachmentDurationText = (ms: number | undefined) => (ms && ms > 0 ? formatPlayTime(ms) : '')

export const extLabelOf = ({ ext, name = '' }: AttachmentTileItem) => ext?.toUpperCase() ?? fileExtLabel(name)

/** How far its upload has got. */
export const uploadText = ({ pct = 0 }: AttachmentTileItem) => (pct > 0 ? `${Math.round(pct)}%` : '上传中…')
