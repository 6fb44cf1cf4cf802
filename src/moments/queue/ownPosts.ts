import type { Answer } from '#relay/http/askRelay.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { filledText, isRecord, readRows } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import {
  type MomentAudience,
  type MomentVisibility,
  normalizeAudience,
  readVisibility,
} from '../records/audience.ts'
import { type Moment, type MomentImage, readImage, readMoment, readNames } from '../records/moment.ts'

/** A post as the relay takes it. */
export interface PostBody {
  text: string
  images: readonly Pick<MomentImage, 'file' | 'video'>[]
  visibility: MomentVisibility
  audience: MomentAudience
}

/** A post of which nobody knows whether it got out. */
export interface Attempt {
  body: PostBody
  /** The user's posts from before. */
  known: readonly string[]
}

export function readAttempt(value: unknown): Attempt | undefined {
  if (!isRecord(value) || !isRecord(value.body)) return undefined
  const { audience, images, text, visibility } = value.body
  return {
    known: readNames(value.known),
    body: {
      text: filledText(text) ?? '',
      images: readRows(images, readImage),
      visibility: readVisibility(visibility),
      audience: normalizeAudience(audience),
    },
  }
}

export interface PostFailure {
  /** For the user; nothing when somebody else is signed in now. */
  error: string | undefined
  /** The relay hasn't refused it. */
  retryable: boolean
}

export const failureOf = (reply: Answer | undefined): PostFailure => ({
  error: reply?.error,
  retryable: !reply || isUncertain(reply),
})

/** The newest posts of the user. */
export async function listOwnPosts(signIn: Asker): Promise<readonly Moment[] | PostFailure> {
  const query = `author=${encodeURIComponent(signIn.me)}&limit=20`
  const reply = await signIn.ask('GET', `/app/im/moments?${query}`)
  return reply?.ok ? readRows(reply.ok.moments, readMoment) : failureOf(reply)
}

const filesOf = ({ images }: Pick<PostBody, 'images'>) => images.map(({ file }) => file)

/** The post that came of an attempt, if it got out. */
export function findAttempt(
  { body, known }: Attempt,
  posts: readonly Moment[],
  others: ReadonlyMap<string, unknown>,
) {
  return posts.find((post) => {
    if (known.includes(post.id) || others.has(post.id)) return false
    return sameJson(filesOf(post), filesOf(body)) && (body.images.length > 0 || post.text === body.text)
  })
}
