import {
  filledText,
  finiteNumber,
  type GivenId,
  givenId,
  idOf,
  isNumberBetween,
  isRecord,
  readRows,
  textOf,
} from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { type MomentAudience, type MomentVisibility, normalizeAudience, readVisibility } from './audience.ts'

/** Lengths in characters as people count them. */
export const momentLimits = { text: 2000, comment: 500, images: 9 } as const

export interface MomentVideoMeta {
  /** File id of a picture of it. */
  thumb?: string
  /** This and the size are 0 where nobody knows. */
  durationMs: number
  width: number
  height: number
}

export interface MomentImage {
  /** File id of the picture or the video; empty until it is with the relay. */
  file: string
  name?: string
  video?: MomentVideoMeta
  /** Shows what is still on this phone. */
  localUrl?: string
}

export interface MomentComment {
  /** "local:…" until the relay has it. */
  id: GivenId
  author: string
  /** Whom it answers; empty for a plain one. */
  replyTo: string
  text: string
  createdAt: number
}

export interface Moment {
  id: string
  author: string
  text: string
  images: readonly MomentImage[]
  visibility: MomentVisibility
  audience: MomentAudience
  createdAt: number
  /** Those who like it, not always all of them. */
  likes: readonly string[]
  likeCount: number
  /** Not always all of them. */
  comments: readonly MomentComment[]
  commentCount: number
}

/** Somebody liked or commented on a post. */
export interface MomentNotice {
  id: string
  actor: string
  isLike: boolean
  momentId: string
  momentAuthor: string
  text: string
  createdAt: number
  seen: boolean
  momentDeleted: boolean
  momentThumb?: string
  momentText?: string
}

/** What stands above somebody's posts, and the newest of them. */
export interface LatestMoment {
  /** Whether I may see this person's posts at all. */
  visible: boolean
  cover?: string
  bio: string
  moment?: Moment
}

const count = (value: unknown) => Math.max(0, finiteNumber(value) ?? 0)
/** The last moment that a `Date` can hold. */
const endOfTime = 8.64e15
const time = (value: unknown) => (isNumberBetween(value, 0, endOfTime) ? value : undefined)

export const readNames = (value: unknown): string[] => readRows(value, filledText)

export function readVideo(value: unknown): MomentVideoMeta | undefined {
  if (!isRecord(value)) return undefined
  const thumb = filledText(value.thumb)
  const [durationMs, width, height] = [value.durationMs, value.width, value.height].map(count)
  return { ...(thumb && { thumb }), durationMs: durationMs!, width: width!, height: height! }
}

export function readImage(value: unknown): MomentImage | undefined {
  const file = isRecord(value) && filledText(value.file)
  if (!file) return undefined
  const [name, video] = [givenName(value.name), readVideo(value.video)]
  return { file, ...(name && { name }), ...(video && { video }) }
}

export function readComment(value: unknown): MomentComment | undefined {
  if (!isRecord(value)) return undefined
  const [id, author] = [givenId(value.id), filledText(value.author)]
  if (id === undefined || !author) return undefined
  const { createdAt, replyTo, text } = value
  return { id, author, replyTo: textOf(replyTo), text: textOf(text), createdAt: time(createdAt) ?? 0 }
}

export function readMoment(value: unknown): Moment | undefined {
  if (!isRecord(value)) return undefined
  const [id, author, createdAt] = [filledText(value.id), filledText(value.author), time(value.createdAt)]
  if (!id || !author || createdAt === undefined) return undefined
  const likes = readNames(value.likes)
  const comments = readRows(value.comments, readComment)
  return {
    id,
    author,
    text: textOf(value.text),
    images: readRows(value.images, readImage),
    visibility: readVisibility(value.visibility),
    audience: normalizeAudience(value.audience),
    createdAt,
    likes,
    likeCount: Math.max(likes.length, count(value.likeCount)),
    comments,
    commentCount: Math.max(comments.length, count(value.commentCount)),
  }
}

export function readNotice(value: unknown): MomentNotice | undefined {
  if (!isRecord(value)) return undefined
  const [id, actor, momentId] = [idOf(value.id), filledText(value.actor), filledText(value.momentId)]
  if (!id || !actor || !momentId) return undefined
  const [momentThumb, momentText] = [filledText(value.momentThumb), filledText(value.momentText)]
  return {
    id,
    actor,
    isLike: value.kind === 'like',
    momentId,
    momentAuthor: textOf(value.momentAuthor),
    text: textOf(value.text),
    createdAt: time(value.createdAt) ?? 0,
    seen: value.seen === true,
    momentDeleted: value.momentDeleted === true,
    ...(momentThumb && { momentThumb }),
    ...(momentText && { momentText }),
  }
}

export function readLatest(value: unknown): LatestMoment | undefined {
  if (!isRecord(value)) return undefined
  const [cover, moment] = [filledText(value.cover), readMoment(value.moment)]
  return {
    visible: value.visible === true,
    bio: textOf(value.bio),
    ...(cover && { cover }),
    ...(moment && { moment }),
  }
}
