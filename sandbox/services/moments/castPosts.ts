/*
 * Turns a fixed list of entries into full posts, with which a world begins. Ages are counted back
 * from the world's clock at the time of the call. Entries have to go from youngest to oldest,
 * because the result becomes the newest-first list of Moments as it is.
 */
import type { Name } from '../../core/cast.ts'
import type { World } from '../../core/world.ts'
import { relayFilesOf } from '../files/relayFiles.ts'
import { landscape } from './landscape.ts'
import type { Post } from './Moments.ts'

const minute = 60_000
const hour = 60 * minute

interface Told {
  author: Name
  text: string
  pictures?: number
  ageMs: number
  likes?: Name[]
  comments?: readonly [author: Name, text: string, replyTo?: Name][]
}

const told: Told[] = [
  {
    author: 'lin',
    text: '周末的杜鹃开到了山脊线上，下山那碗面值得再走一遍。',
    pictures: 3,
    ageMs: 12 * minute,
    likes: ['yuan', 'demo'],
    comments: [
      ['yuan', '下周还去吗？'],
      ['lin', '去，早上六点集合', 'yuan'],
    ],
  },
  {
    author: 'demo',
    text: '把窗边的位置让给了猫。',
    pictures: 1,
    ageMs: 3 * hour,
    likes: ['lin', 'chen'],
  },
  {
    author: 'chen',
    text: 'Quarter closed. The spreadsheet balances, the coffee machine doesn’t.',
    ageMs: 5 * hour,
    comments: [['emma', 'Proud of you both']],
  },
  { author: 'yuan', text: '两天一夜，等到了云海。', pictures: 9, ageMs: 26 * hour, likes: ['lin'] },
  { author: 'emma', text: '', pictures: 4, ageMs: 30 * hour },
]

/** What the people of the sandbox have posted before it was started. */
export function castPosts(world: World): Post[] {
  const now = world.clock.now()
  // One counter runs through all posts, so the first takes view-0 to view-2 and the next begins at
  // view-3.
  let painted = 0
  const paint = () => {
    const at = painted++
    return { file: relayFilesOf(world).keep(`view-${at}.png`, landscape(at), 'image/png', `f-view-${at}`).id }
  }
  // Comment ids are 100 times the index plus the row counted from 1: the first comment of the
  // third entry gets 201. Comments follow a minute apart, so an entry must be older in minutes
  // than its number of comments, or the last ones lie in the future.
  return told.map(({ ageMs, author, comments = [], likes = [], pictures = 0, text }, at) => ({
    id: `mo-${at}`,
    author,
    text,
    images: Array.from({ length: pictures }, paint),
    visibility: 'friends',
    audience: { users: [], groups: [], orgs: [] },
    createdAt: now - ageMs,
    likes,
    comments: comments.map(([writer, words, replyTo = ''], row) => ({
      id: 100 * at + row + 1,
      author: writer,
      replyTo,
      text: words,
      createdAt: now - ageMs + (row + 1) * minute,
    })),
  }))
}
