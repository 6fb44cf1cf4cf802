/*
 * Builds three finished conversations as session records. Two builders start a Past some time
 * before `now` and chain messages in the order they were said; the third takes the messages of
 * `cookBook` and splits them into an archive and a live part. No tool runs here: calls, results
 * and counts are written out by hand, so they have to agree with each other. Each session id is
 * also the id given to Past, which derives the message ids from it.
 */
import type { Computer } from '../../computer/computer.ts'
import { filesOf } from '../../computer/files.ts'
import type { SessionTraits } from '../session.ts'
import { Past } from './past.ts'
import { cookBook } from './recipes.ts'

const minute = 60_000
const day = 1440 * minute
/**
 * `cookBook` gives 340 messages (2 to open, 12 amounts × 14 ingredients × 2, 2 to close), so 90 go
 * to the archive and 250 stay live. An even number keeps each question on the same side of the cut
 * as its answer.
 */
const archivedMessages = 90

/**
 * Used both as the result of `read_file` and as `oldText` of the later diff, so what was read and
 * what was replaced stay the same text.
 */
const searchBefore = `export function search(notes, words) {
  return notes.filter((note) => note.text.includes(words))
}
`

/**
 * Compared with `searchBefore` only the closing brace survives: 9 of these 10 lines are new and 2
 * of the 3 old ones go. `additions` and `deletions` in `notesSearch` are typed in by hand, so
 * change them together with either text.
 */
const searchAfter = `import { normalize } from './normalize.js'

/** Notes that hold every word, the newest first. */
export function search(notes, query) {
  const words = normalize(query).split(' ').filter(Boolean)
  if (words.length === 0) return []
  return notes
    .filter((note) => words.every((word) => normalize(note.text).includes(word)))
    .sort((a, b) => b.at - a.at)
}
`

/**
 * Takes more than 1024 bytes in UTF-8, so `leanMessage` sends an empty text and the size in its
 * place. Note 21 and the limits 100 and 500 come back in `storeOf`, where index 20 is note 21.
 */
const thoughts = `现在是整串 includes，两个词之间隔了别的字就不匹配。先想清楚用户期待什么，再动手。

输入「会议 预算」时，人心里想的是“这两件事都提到的那篇”，不在乎先后，也不在乎中间隔了多少字。所以要按空格拆开，每个词都必须命中。

有几种写法会让同一个词看起来不一样：全角空格和半角空格、大写和小写、全角字母和半角字母。拆词之前先统一，笔记的正文也要用同一种办法统一，不然只改了一半。

空输入怎么办？现在 includes('') 对每篇都成立，等于把全部笔记列出来。搜索框刚打开就铺满一屏，没有用处，改成返回空列表，由页面显示提示。

顺序目前是写入的顺序，最旧的在最上面。找东西的人多半在找最近写的，按时间倒序更合理。笔记有 at 字段，直接比较就行。

速度：214 篇笔记，每篇平均两千字，统一加查找大概 3 毫秒，不需要索引。以后到几千篇再说，不提前做。

store.js 里每篇的长度上限是 100，会把长笔记截断，截掉的部分自然搜不到。第 21 篇就是这样，把它放宽到 500。

测试要补：词序颠倒、全角空格、大小写、空输入、倒序。`

/** A module that existed before, so that its diff is worth opening. */
const storeOf = (limit: number) =>
  Array.from(
    { length: 40 },
    (_, i) =>
      `export const note${i + 1} = { id: ${i + 1}, title: 'Note ${i + 1}', limit: ${i === 20 ? limit : 100} }`,
  ).join('\n')

/**
 * The first ten messages take 24 seconds each, then `later(25)` leaves a gap from 196 to 171
 * minutes before `now`. The task `bg-index` in tasks.ts names this session and runs from 190 to
 * 184 minutes before `now`, inside that gap.
 */
function notesSearch(computer: Computer, now: number): SessionTraits {
  const files = filesOf(computer)
  const cwd = files.inHome('projects/notes-app')
  const past = new Past('notes-search', now - 200 * minute)
  const todos = ['规范化大小写和空格', '多个词都要命中', '按时间倒序', '补测试'].map((content, i) => ({
    id: String(i + 1),
    content,
    status: 'completed' as const,
  }))
  // `leanMessage` treats these results differently: the diff of search.js is under 1024 bytes and
  // stays whole, the one of store.js (40 lines on each side) loses both texts, and the 320 test
  // lines are cut to 400 characters.
  past
    .user('笔记搜索只认整句话，输两个词就搜不到了，修一下')
    .tools(
      [
        ['read_file', { path: files.join(cwd, 'src', 'search.js') }, searchBefore],
        ['grep', { pattern: 'search\\(', path: cwd }, 'src/main.js:12:  render(search(notes, input.value))'],
      ],
      {
        type: 'reasoning',
        text: thoughts,
      },
      '先看现在的实现和用到它的地方。',
    )
    .tools([['todo_write', { todos }, { content: '4/4', details: { kind: 'todos', todos } }]])
    .tools([
      [
        'edit_file',
        { path: files.join(cwd, 'src', 'search.js') },
        {
          content: 'Edited src/search.js',
          details: {
            kind: 'diff',
            path: files.join(cwd, 'src', 'search.js'),
            oldText: searchBefore,
            newText: searchAfter,
            additions: 9,
            deletions: 2,
          },
        },
      ],
      [
        'edit_file',
        { path: files.join(cwd, 'src', 'store.js') },
        {
          content: 'Edited src/store.js',
          details: {
            kind: 'diff',
            path: files.join(cwd, 'src', 'store.js'),
            oldText: storeOf(100),
            newText: storeOf(500),
            additions: 1,
            deletions: 1,
          },
        },
      ],
    ])
    .tools([
      [
        'bash',
        { command: 'npm test -- --reporter=verbose' },
        Array.from(
          { length: 320 },
          (_, i) => `✔ search case ${i + 1}: finds all words in any order (${(i % 9) + 1} ms)`,
        ).join('\n'),
      ],
    ])
    .reply(
      '修好了。现在输入 `会议 预算` 会找到两个词都出现的笔记，顺序无所谓：\n\n- 大小写、全角空格统一处理\n- 结果按时间倒序\n- 空输入直接返回空列表\n\n320 个测试全部通过。',
    )
    .later(25)
    .user('搜索结果页先挂着，我晚上看')
    .reply('好，`npm start` 会一直开着，看完告诉我，我再关掉。')
  return {
    id: 'notes-search',
    world: 'code',
    title: '修复笔记搜索',
    cwd,
    messages: past.messages,
    todos,
    pinnedAt: now - day,
  }
}

function websiteHero(computer: Computer, now: number): SessionTraits {
  const cwd = filesOf(computer).inHome('projects/website')
  const past = new Past('website-hero', now - 26 * 60 * minute)
  past
    .user(
      'The headline on the home page is cut off on small phones. Can you fix it without changing the desktop look?',
    )
    .tools(
      [['grep', { pattern: 'h1', path: cwd }, 'index.html:3:<h1>Hello</h1>']],
      "I'll look at the markup first.",
    )
    .reply(
      'It had a fixed size. I let it follow the width of the screen:\n\n```css\nh1 {\n  font-size: clamp(1.75rem, 6vw, 3.5rem);\n  text-wrap: balance;\n}\n```\n\nFrom 900 px up it looks as before; on a phone of 360 px the longest line now has 8 px to spare.',
    )
    .user('Perfect. And the button below it?')
    .reply('The button was fine: 48 px high, with its whole label visible at 320 px.')
  return {
    id: 'website-hero',
    world: 'code',
    title: 'Home page headline on small phones',
    cwd,
    messages: past.messages,
  }
}

/**
 * 6.3 days are 9072 minutes and the cook book uses up 8770 of them, so it ends about five hours
 * before `now`. One more amount would add some 728 minutes and push the last messages into the
 * future.
 */
function translation(computer: Computer, now: number): SessionTraits {
  const all = cookBook(now - 6.3 * day)
  // `text` joins the text parts alone, while `content` keeps every part. The 0 is there because
  // `createdAt` is optional in the type; Past stamps each of these messages.
  const archive = all.slice(0, archivedMessages).map(({ id, createdAt = 0, role, content }) => ({
    id,
    ts: createdAt,
    role,
    text: content.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join('\n'),
    content,
  }))
  return {
    id: 'recipe-units',
    world: 'code',
    title: '菜谱翻译：单位换算',
    cwd: filesOf(computer).inHome('Documents'),
    messages: all.slice(archivedMessages),
    archive,
  }
}

export const codeSessions = (computer: Computer, now: number): SessionTraits[] => [
  notesSearch(computer, now),
  websiteHero(computer, now),
  translation(computer, now),
]
