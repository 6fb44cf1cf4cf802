/*
 * Builds the transcripts that a Mac has at the start, in the shape that finished turns leave
 * behind. Small helpers make entries without ids, `demoMessages` numbers them, and
 * `startingSessions` puts them into folders of the computer's home and dates them back from its
 * clock. Between them the sessions show pictures, tool steps, dividers, a table and a session that
 * is read-only.
 */
import type { Computer } from '../../computer/computer.ts'
import { filesOf } from '../../computer/files.ts'
import { picture } from '../../computer/picture.ts'
import type { ClaudeMessage, SessionTraits } from './session.ts'

const hour = 3_600_000

const image = (width: number, height: number) => ({
  mediaType: 'image/png',
  dataBase64: picture(width, height).toString('base64'),
})

/**
 * The same form that `ClaudeTurn.use` writes. Here several steps share one text, a line for each,
 * where a live turn keeps a text per step.
 */
const tools = (...steps: (readonly [name: string, detail: string])[]) =>
  steps.map(([name, detail]) => `[工具] ${name} \`${detail}\``).join('\n')

/**
 * The id depends on the place in the list, so `demoMessages` adds it later.
 */
type Entry = Omit<ClaudeMessage, 'id'>

/**
 * Without pictures the key is absent instead of an empty list, as with prompts in a live turn.
 */
const user = (text: string, ...images: ReturnType<typeof image>[]): Entry => ({
  role: 'user',
  text,
  ...(images.length > 0 && { images }),
})
const agent = (text: string): Entry => ({ role: 'assistant', text })
/**
 * `more` is spread last, so a `run-error` can replace the empty text.
 */
const divider = (kind: string, more: Partial<Entry> = {}): Entry => ({
  role: 'assistant',
  text: '',
  kind,
  ...more,
})

/**
 * Built once when the module loads, pictures included, and shared by the computers. Entries are
 * copied only one level deep, so the picture lists must not be changed in place.
 */
const gallery: Entry[] = [
  user('首页的图在手机上会被压扁，看一下这张截图', image(480, 320)),
  agent('是 `object-fit` 没写。先看样式在哪里。'),
  agent(tools(['Grep', 'object-fit'], ['Read', 'index.html'], ['Edit', 'index.html'])),
  agent(
    '改好了：\n\n```css\n.hero img {\n  width: 100%;\n  aspect-ratio: 3 / 2;\n  object-fit: cover;\n}\n```\n\n现在不管屏幕多窄，图都保持 **3:2**。',
  ),
  divider('task', { taskStatus: 'completed', taskLabel: 'npm run build' }),
  user('这三张也一起放进相册页', image(320, 180), image(240, 180), image(180, 240)),
  agent(tools(['Write', 'gallery.html'], ['Bash', 'npm run build'])),
  agent('放好了，三张按上传的顺序排，点开能看大图。'),
]

/**
 * Brings together the dividers for a compaction, an interruption, a failed task and a failed run.
 */
const search: Entry[] = [
  user('Search is slow once there are a few thousand notes. Find out why.'),
  agent(tools(['Bash', 'node --cpu-prof src/main.js'], ['Read', 'src/notes.js'])),
  agent('Each key press reads every note from disk again. I keep them in memory and read only what changed.'),
  divider('compaction'),
  user('Go ahead'),
  agent(
    `Starting with the cache.\n${tools(['Edit', 'src/notes.js'], ['Bash', 'npm test'])}\nAll tests pass.`,
  ),
  divider('interrupted'),
  user('Leave the file watcher out'),
  agent('Fine, without the watcher. A search now takes **4 ms** instead of 310.'),
  divider('task', { taskStatus: 'failed', taskLabel: 'npm run bench' }),
  divider('run-error', { text: 'API Error: overloaded' }),
]

/**
 * The answer is a Markdown table. This transcript belongs to the session with a `source`, which
 * can't be continued.
 */
const weekend: Entry[] = [
  user('把这份表格按月份汇总'),
  agent(tools(['Read', 'budget.csv'])),
  agent('| 月份 | 合计 |\n| --- | ---: |\n| 一月 | 4680 |\n| 二月 | 4550 |'),
]

/**
 * Numbers from 1, so the first entry of the gallery is always `gallery-1`.
 */
const demoMessages = (id: string, entries: Entry[]): ClaudeMessage[] =>
  entries.map((entry, at) => ({ id: `${id}-${at + 1}`, ...entry }))

/** What a Mac's owner has done with the coding agent so far. */
export function startingSessions(computer: Computer): SessionTraits[] {
  const files = filesOf(computer)
  // Read once, so the ages differ by exact amounts: 2, 26, 75 and 900 hours.
  const now = computer.clock.now()
  // The ids are the same on each Mac, so an id finds a session only together with its computer.
  // The objects are new for each call, and a turn on one Mac leaves the others alone.
  return [
    {
      id: 'native-gallery',
      title: '首页图片被压扁',
      cwd: files.inHome('projects/website'),
      model: 'claude-opus-5-5',
      effort: 'high',
      updatedAt: now - 2 * hour,
      messages: demoMessages('gallery', gallery),
    },
    {
      id: 'native-search',
      title: 'Slow search in notes-app',
      cwd: files.inHome('projects/notes-app'),
      model: 'claude-sonnet-5-5',
      ultracode: true,
      effort: 'xhigh',
      updatedAt: now - 26 * hour,
      messages: demoMessages('search', search),
    },
    {
      id: 'native-table',
      title: '按月汇总开销',
      cwd: files.inHome('Documents'),
      source: 'desktop-sandbox',
      updatedAt: now - 75 * hour,
      messages: demoMessages('table', weekend),
    },
    {
      id: 'native-gone',
      title: 'Old landing page',
      cwd: files.inHome('projects/landing-2024'),
      model: 'claude-haiku-5-5',
      updatedAt: now - 900 * hour,
      messages: demoMessages('gone', [user('Make the button green'), agent('Done.')]),
    },
  ]
}
