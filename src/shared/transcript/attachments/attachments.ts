import { lastSegment } from '#shared/files/paths.ts'
import { videoMimeTypeOf } from '#shared/media/videoTypes.ts'

const fileHeading = '[附件文件 · 用 read_file 读取]'
const videoHeading = '[附件视频 · 用 watch_video 看,带上你想知道什么]'

const fileScheme = 'imfile:'
const videoScheme = 'im:'

/** The references that a text lists at its end, one a line: chat files, chat videos and paths on the computer. */
interface AttachmentSplit {
  body: string
  files: string[]
  videos: string[]
}

/** Text of other people can't open an attachment list in what the assistant reads. */
export const escapeAttachmentHeaders = (text: string) =>
  text
    .replaceAll(fileHeading, `［${fileHeading.slice(1)}`)
    .replaceAll(videoHeading, `［${videoHeading.slice(1)}`)

/** A name stays on its line and opens no attachment list. */
export const inlineName = (name: string) => escapeAttachmentHeaders(name.replace(/\r\n|[\r\n]/g, ' '))

const formatRef = (scheme: string, fileId: string, name?: string) =>
  scheme + fileId + (name ? ` ${inlineName(name)}` : '')

export const formatImFileRef = (fileId: string, name?: string) => formatRef(fileScheme, fileId, name)
export const formatImVideoRef = (fileId: string, name?: string) => formatRef(videoScheme, fileId, name)

const idIn = (scheme: string) => (text: string) => {
  const ref = text.trim()
  return ref.startsWith(scheme) ? /^\S+/.exec(ref.slice(scheme.length))?.[0] : undefined
}

export const imFileRefId = idIn(fileScheme)
export const imVideoRefId = idIn(videoScheme)

const nameIn = (idOf: (text: string) => string | undefined) => (text: string) =>
  idOf(text) && (text.trim().split(/\s+/).slice(1).join(' ') || undefined)

export const imFileRefName = nameIn(imFileRefId)
export const imVideoRefName = nameIn(imVideoRefId)

/** The id and the name of a file in the chat store. */
export function imRefOf(ref: string) {
  const fileId = imFileRefId(ref) ?? imVideoRefId(ref)
  return fileId ? { fileId, name: attachmentDisplayName(ref) } : undefined
}

export function attachmentDisplayName(ref: string): string {
  const stored = imFileRefName(ref) ?? imFileRefId(ref) ?? imVideoRefName(ref) ?? imVideoRefId(ref)
  if (stored) return stored
  const path = ref.trim()
  return lastSegment(path) || path
}

/** Whether the assistant is to watch the attachment rather than read it. */
export const isVideoAttachmentRef = (ref: string) =>
  !imFileRefId(ref) && (imVideoRefId(ref) !== undefined || videoMimeTypeOf(ref) !== undefined)

/** The references without blanks and repeats. */
export const distinctRefs = (refs: readonly string[]) => [
  ...new Set(refs.map((ref) => ref.trim()).filter(Boolean)),
]

/** Lists the attachments at the end of a text. */
export function formatAttachmentBlocks(body: string, refs: readonly string[]): string {
  const files = refs.filter((ref) => !isVideoAttachmentRef(ref))
  const videos = refs.filter(isVideoAttachmentRef)
  return [
    body,
    files.length && [fileHeading, ...files].join('\n'),
    videos.length && [videoHeading, ...videos].join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n')
}

export function splitAttachmentBlocks(text: string): AttachmentSplit {
  const fileAt = text.lastIndexOf(fileHeading)
  const videoAt = text.lastIndexOf(videoHeading)
  const refsOf = (heading: string, at: number, other: number) =>
    at < 0
      ? []
      : text
          .slice(at + heading.length, other > at ? other : undefined)
          .split('\n')
          .map((line) => line.trim())
          .filter(Boolean)
  const files = refsOf(fileHeading, fileAt, videoAt)
  const videos = refsOf(videoHeading, videoAt, fileAt)
  if (!files.length && !videos.length) return { body: text, files, videos }
  const start = Math.min(...[fileAt, videoAt].filter((at) => at >= 0))
  return { body: text.slice(0, start).trimEnd(), files, videos }
}

/** Splits the attachments off only when all of them are files of the chat store. */
export function splitImFileRefs(text: string): { body: string; refs: string[] } {
  const { body, files, videos } = splitAttachmentBlocks(text)
  return files.length && !videos.length && files.every(imFileRefId)
    ? { body, refs: files }
    : { body: text, refs: [] }
}

/** One line that stands for the attachments where there is no room for them. */
export const attachmentsSummary = ([first, ...others]: readonly string[]) =>
  first ? `📄 ${attachmentDisplayName(first)}${others.length ? ` +${others.length}` : ''}` : ''
