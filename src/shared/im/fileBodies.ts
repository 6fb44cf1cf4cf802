import { definedFields } from '../definedFields.ts'
import { audioNamePattern, imageExtPattern, videoExtPattern } from '../files/mediaTypes.ts'
import { parseJson } from '../json.ts'
import { idOf, isNumberBetween, isRecord } from '../records.ts'
import { withoutDirectionMarks } from '../text/directionMarks.ts'
import type { Translate } from '../text/translate.ts'

const mostInBatch = 999

/** Which of several pictures that were sent together this one is. */
export interface ImageBatch {
  id: string
  i: number
  n: number
}

export interface VideoDetails {
  /** File id of a frame of it. */
  thumb?: string
  durationMs?: number
  width?: number
  height?: number
}

/** What a message of type "file" carries. */
export interface ImFileBody {
  /** "local:…" until the file is with the relay. */
  fileId: string
  name: string
  size: number
  voice?: true
  /** Of a voice message. */
  durationMs?: number
  sticker?: true
  stickerId?: string
  video?: VideoDetails
  image?: { width: number; height: number }
  batch?: ImageBatch
}

function parseImageBatch(value: unknown): ImageBatch | undefined {
  if (!isRecord(value)) return undefined
  const { id, i, n } = value
  const isBatch =
    typeof id === 'string' &&
    /^[\w-]{4,40}$/.test(id) &&
    Number.isInteger(n) &&
    Number.isInteger(i) &&
    isNumberBetween(n, 2, mostInBatch) &&
    isNumberBetween(i, 0, n - 1)
  return isBatch ? { id, i, n } : undefined
}

/** One mark for each of the pictures that are sent together; none where they can't be told to belong together. */
export const imageBatchMarkers = (count: number, id: string): (ImageBatch | undefined)[] =>
  Array.from({ length: count }, (_, i) => parseImageBatch({ id, i, n: count }))

function readVideo(value: unknown): VideoDetails | undefined {
  if (!isRecord(value)) return undefined
  const number = (field: unknown) => (isNumberBetween(field, 0, Number.MAX_VALUE) ? field : undefined)
  return definedFields({
    thumb: typeof value.thumb === 'string' && value.thumb ? value.thumb : undefined,
    durationMs: number(value.durationMs),
    width: number(value.width),
    height: number(value.height),
  })
}

function readSize(value: unknown) {
  const { width, height } = isRecord(value) ? value : {}
  const isSize = [width, height].every((side) => isNumberBetween(side, Number.MIN_VALUE, Number.MAX_VALUE))
  return isSize ? { width: Number(width), height: Number(height) } : undefined
}

/** Nothing for a text that describes no file. `tr` names a file without a name. */
export function parseFileBody(
  body: string | undefined,
  tr: Translate = (text) => text,
): ImFileBody | undefined {
  const record = body?.startsWith('{') ? parseJson(body) : undefined
  if (!isRecord(record) || typeof record.fileId !== 'string' || !record.fileId) return undefined
  const { fileId, name, size, voice, durationMs, sticker, video, image, batch } = record
  const stickerId = isRecord(sticker) ? idOf(sticker.id) : undefined
  return definedFields({
    fileId,
    name: typeof name === 'string' ? withoutDirectionMarks(name) : tr('文件'),
    size: isNumberBetween(size, 0, Number.MAX_VALUE) ? size : 0,
    voice: voice ? true : undefined,
    durationMs: voice ? Number(durationMs) || 0 : undefined,
    sticker: sticker ? true : undefined,
    stickerId,
    video: readVideo(video),
    image: readSize(image),
    batch: parseImageBatch(batch),
  })
}

export type FileMessageKind = 'voice' | 'sticker' | 'image' | 'video' | 'audio' | 'file'

/** As what a file message is shown. */
export function fileKindOf({ name, sticker, voice }: Pick<ImFileBody, 'name' | 'sticker' | 'voice'>) {
  const kinds: [FileMessageKind, boolean][] = [
    ['voice', voice === true],
    ['sticker', sticker === true],
    ['image', imageExtPattern.test(name)],
    ['video', videoExtPattern.test(name)],
    ['audio', audioNamePattern.test(name)],
  ]
  return kinds.find(([, isKind]) => isKind)?.[0] ?? 'file'
}

/** How an assistant is told of a file: its id alone, unless there is more to say. */
export type ImFileRef =
  | string
  | {
      fileId: string
      voice?: { durationMs: number }
      video?: VideoDetails
      image?: { width: number; height: number }
      sticker?: { id: string }
      batch?: ImageBatch
    }

export function fileRefForSend(file: ImFileBody): ImFileRef {
  const { fileId, voice, durationMs = 0, stickerId, video, image, batch } = file
  const more = definedFields({
    voice: voice ? { durationMs } : undefined,
    video,
    image,
    sticker: stickerId ? { id: stickerId } : undefined,
    batch,
  })
  return Object.keys(more).length ? { fileId, ...more } : fileId
}

/** How long the relay keeps files. */
const fileRetentionMs = 7 * 24 * 60 * 60_000

export const isPastFileRetention = (at: number, now: number) => now - at > fileRetentionMs
