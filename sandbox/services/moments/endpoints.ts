/*
 * Answers the app's requests about moments for the signed-in account. The readers check the form
 * of a request, the handlers check what a reader can't, such as ownership or whether a file
 * exists, and Moments then makes the change and tells the others. Posts are found through postOf()
 * or the same sees() test, so a hidden post looks like a missing one. A ShapeError is for a
 * request that makes no sense, while Decline carries a status and words for the person using the
 * app.
 */
import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import {
  anyText,
  count,
  digits,
  flag,
  listOf,
  object,
  oneOf,
  optional,
  type Reader,
  ShapeError,
  text,
} from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { relayFilesOf } from '../files/relayFiles.ts'
import { accountNamed } from '../people/endpoints.ts'
import { profileOf } from '../people/state.ts'
import { type Audience, momentsOf, type Picture, type Post, shelfOf, visibilities } from './Moments.ts'

const mostWords = 2000
const mostWordsInComment = 500

const audience: Reader<Audience> = object({
  users: listOf(text),
  groups: listOf(oneOf('friends', 'colleagues')),
  orgs: listOf(text),
})
const whoSees = { visibility: oneOf(...visibilities), audience }

const video = object({ thumb: optional(text), durationMs: count, width: count, height: count })
const pictures: Reader<Picture[]> = listOf(object({ file: text, video: optional(video) }))

/** The relay tells at most so many of those who like a post. */
const shownLikes = 20

/**
 * likes is cut but likeCount is not: 25 likes give 20 names and a count of 25.
 */
const shown = ({ comments, likes, ...post }: Post) => ({
  ...post,
  likes: likes.slice(0, shownLikes),
  likeCount: likes.length,
  comments,
  commentCount: comments.length,
})

export const momentEndpoints: Endpoints = {
  'GET /app/im/moments': signedIn(
    { query: object({ author: optional(text), before: optional(digits), limit: digits }) },
    ({ account, query, world }) => {
      // Without before, every post is early enough. The comparison is strict, so the createdAt of
      // the last row works as the before of the next page.
      const { author, before = Number.POSITIVE_INFINITY, limit } = query
      const moments = momentsOf(world)
      // filter() makes a new array, so sorting it leaves the stored order alone.
      const rows = moments.posts
        .filter((post) => (!author || post.author === author) && post.createdAt < before)
        .filter((post) => moments.sees(account, post))
        .sort((a, b) => b.createdAt - a.createdAt)
      return { moments: rows.slice(0, limit).map(shown), more: rows.length > limit }
    },
  ),

  'GET /app/im/moments/one': signedIn({ query: object({ id: text }) }, (visit) => ({
    moment: shown(postOf(visit, visit.query.id)),
  })),

  'GET /app/im/moments/latest': signedIn({ query: object({ username: text }) }, (visit) => {
    const { account, query, world } = visit
    const other = accountNamed(visit, query.username)
    const moments = momentsOf(world)
    // Strangers and blocked people get an empty answer instead of an error.
    if (!moments.knows(account, other)) return { visible: false, cover: null, bio: '', moment: null }
    const latest = moments.posts
      .filter((post) => post.author === other.name && moments.sees(account, post))
      .sort((a, b) => b.createdAt - a.createdAt)[0]
    return {
      visible: true,
      cover: shelfOf(other).cover,
      bio: profileOf(other).bio,
      moment: latest ? shown(latest) : null,
    }
  }),

  'GET /app/im/moments/badge': signedIn({}, ({ account, world }) => {
    const { posts } = momentsOf(world)
    const seen = posts.filter((post) => post.author !== account.name && momentsOf(world).sees(account, post))
    // Own posts are already left out here. With nothing to see, the 0 keeps latestAt from becoming
    // -Infinity.
    return {
      unseen: seen.filter(({ createdAt }) => createdAt > shelfOf(account).seenAt).length,
      latestAt: Math.max(0, ...seen.map(({ createdAt }) => createdAt)),
      notices: noticesOf(account, world).filter(({ seen: isSeen }) => !isSeen).length,
    }
  }),
  'POST /app/im/moments/seen': signedIn({ body: object({ at: count }) }, ({ account, body, world }) => {
    const shelf = shelfOf(account)
    // Never goes back: a late request with 900 after one with 1000 leaves 1000, so seen posts
    // don't turn unseen again.
    shelf.seenAt = Math.max(shelf.seenAt, body.at)
    world.relay.push(account, { t: 'im', event: 'moments', op: 'seen' })
  }),

  'GET /app/im/moments/notices': signedIn(
    { query: object({ limit: digits, before: optional(digits) }) },
    ({ account, query, world }) => {
      const { before = Number.POSITIVE_INFINITY, limit } = query
      // Holds all notices of the account, so unseen below counts beyond the page.
      const notices = noticesOf(account, world)
      return {
        items: notices
          .filter(({ createdAt }) => createdAt < before)
          .slice(0, limit)
          .map(({ post, to: _, ...notice }) => {
            const [image] = post.images
            // A video gives only its thumb, which may be absent, and a post without images gives
            // undefined. Either way momentThumb is left out.
            const thumb = image?.video ? image.video.thumb : image?.file
            // The notice still holds a removed post, so its text and thumb can be shown along with
            // momentDeleted.
            return {
              ...notice,
              momentId: post.id,
              momentAuthor: post.author,
              momentDeleted: !momentsOf(world).posts.includes(post),
              ...(thumb && { momentThumb: thumb }),
              ...(post.text && { momentText: post.text }),
            }
          }),
        unseen: notices.filter(({ seen }) => !seen).length,
      }
    },
  ),
  'POST /app/im/moments/notices/seen': signedIn({}, ({ account, world }) => {
    // filter() copies the list but not the notices, so this marks the stored ones.
    for (const notice of noticesOf(account, world)) notice.seen = true
    world.relay.push(account, { t: 'im', event: 'moments', op: 'seen' })
  }),

  'POST /app/im/moments': signedIn(
    { body: object({ text: anyText, images: pictures, ...whoSees }) },
    (visit) => {
      const { account, body, say, world } = visit
      const { images, text: words } = body
      if (!words.trim() && images.length === 0) throw new ShapeError('body must have a text or images')
      // Spreading counts code points, so a character made of a surrogate pair is one and not two.
      if ([...words].length > mostWords) throw new Decline(400, say('内容太长了', 'This post is too long'))
      const videos = images.filter((image) => image.video).length
      // Ten pictures are refused, and so is a video next to anything else.
      if (images.length > 9 || (videos > 0 && images.length > 1))
        throw new ShapeError('body.images must be up to 9 pictures or one video')
      // The file and, for a video, its thumb must be known to the relay before a post may point to
      // them.
      for (const { file, video: about } of images)
        for (const id of [file, about?.thumb])
          if (id && !relayFilesOf(world).find(id)) throw new ShapeError(`there is no file ${id}`)
      requireWhole(body)
      // The one word that gets a post refused for its content; it is looked for after the checks
      // of form.
      if (words.includes('违禁'))
        throw new Decline(422, say('内容违规，无法发布', 'This content violates the rules'))
      return { moment: shown(momentsOf(world).add(account, body)) }
    },
  ),
  'POST /app/im/moments/visibility': signedIn({ body: object({ id: text, ...whoSees }) }, (visit) => {
    const { id, ...sight } = visit.body
    requireWhole(sight)
    const post = ownPostOf(visit, id)
    // Changed in place, because the list and the notices hold this very object.
    Object.assign(post, sight)
    momentsOf(visit.world).tell('visibility', post)
    return { moment: shown(post) }
  }),
  'POST /app/im/moments/delete': signedIn({ body: object({ id: text }) }, (visit) => {
    momentsOf(visit.world).remove(ownPostOf(visit, visit.body.id))
  }),

  'POST /app/im/moments/like': signedIn({ body: object({ id: text, on: flag }) }, (visit) => {
    const post = postOf(visit, visit.body.id)
    momentsOf(visit.world).like(post, visit.account, visit.body.on)
    const { likeCount, likes } = shown(post)
    return { likes, likeCount }
  }),
  'POST /app/im/moments/comment': signedIn(
    { body: object({ id: text, text, replyTo: optional(text) }) },
    (visit) => {
      const { id, replyTo, text: words } = visit.body
      const post = postOf(visit, id)
      if ([...words].length > mostWordsInComment)
        throw new Decline(400, visit.say('评论太长了', 'This comment is too long'))
      const comment = momentsOf(visit.world).comment(post, visit.account, words, replyTo)
      // Read from post again, since comment() has put a new array there.
      return { comment, commentCount: post.comments.length }
    },
  ),
  'POST /app/im/moments/comment/delete': signedIn(
    { body: object({ id: text, commentId: count }) },
    (visit) => {
      const post = postOf(visit, visit.body.id)
      const comment = post.comments.find(({ id }) => id === visit.body.commentId)
      if (!comment) throw new Decline(404, visit.say('评论不存在', 'This comment is gone'))
      // Only the writer of a comment may delete it; being the author of the post isn't enough.
      if (comment.author !== visit.account.name) throw new ShapeError('this comment is not yours')
      momentsOf(visit.world).removeComment(post, comment.id)
    },
  ),

  'POST /app/im/moments/cover': signedIn({ body: object({ fileId: text }) }, ({ account, body, world }) => {
    if (!relayFilesOf(world).find(body.fileId)) throw new ShapeError(`there is no file ${body.fileId}`)
    shelfOf(account).cover = body.fileId
  }),
}

const noticesOf = ({ name }: Account, world: World) =>
  momentsOf(world).notices.filter(({ to }) => to === name)

function postOf({ account, say, world }: SignedInVisit<unknown, unknown>, id: string) {
  const post = momentsOf(world).find(id, account)
  if (!post) throw new Decline(404, say('动态不存在或不可见', 'This post is gone or hidden'))
  return post
}

/**
 * A post the caller can't see ends in the 404 of postOf(); one they see but didn't write is a
 * ShapeError.
 */
function ownPostOf(visit: SignedInVisit<unknown, unknown>, id: string) {
  const post = postOf(visit, id)
  if (post.author !== visit.account.name) throw new ShapeError('this post is not yours')
  return post
}

/**
 * 'include' and 'exclude' need at least one user, group or organisation, and the other two need
 * none at all. So 'friends' with users ['lin'] compares false with true and throws.
 */
function requireWhole({ audience: who, visibility }: Pick<Post, 'audience' | 'visibility'>) {
  const isChosen = visibility === 'include' || visibility === 'exclude'
  const hasSomebody = who.users.length + who.groups.length + who.orgs.length > 0
  if (isChosen !== hasSomebody) throw new ShapeError(`body.audience does not fit "${visibility}"`)
}
