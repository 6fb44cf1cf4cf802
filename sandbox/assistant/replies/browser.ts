/*
 * Plays two scenes in which a browser tool can't go on without the user. In both, the tool's
 * result is a function that asks a question and waits, so the tool call lasts until there is an
 * answer. The answer is reduced to one word, which becomes the result and decides the closing
 * sentence.
 */
import { randomUUID } from 'node:crypto'
import type { Turn } from '../turn.ts'
import type { Demo } from './demo.ts'

const url = 'https://mail.example.org/signin'

/** Wants a value that only the user knows, and keeps it to itself. */
async function askPrivately(turn: Turn) {
  await turn.say(turn.text('邮箱要验证一下身份。', 'The mailbox wants to know that it is you.'))
  const [result] = await turn.use({
    name: 'browser_secret',
    input: { url },
    takesMs: 200,
    result: async () => {
      const { freeText } = await turn.ask({
        question: turn.text(
          `Pemberlo 需要一个只有你知道的值才能继续：登录邮箱的验证码\n站点 / Site: ${url}\n验证码刚刚发到了你的手机上，五分钟内有效。`,
          `The code that signs in to your mailbox\nSite: ${url}\nIt was sent to your phone a moment ago and lasts five minutes.`,
        ),
        secret: true,
        allowFreeText: true,
        options: [{ value: 'no-secret', label: 'no-secret' }],
      })
      // Only this word leaves the function; what the user typed goes into neither the result nor a
      // message. Choosing 'no-secret' or sending an empty text counts as declined.
      return freeText ? 'filled' : 'declined'
    },
  })
  await turn.say(
    result === 'filled'
      ? turn.text('验证通过，我接着整理邮件。', 'That worked. I go on with your mail.')
      : turn.text('好，那我先不登录。', 'All right, I stay signed out.'),
  )
}

/** Is stuck on a page, where somebody has to lend a hand. */
async function askForHelp(turn: Turn) {
  await turn.say(turn.text('登录页我过不去。', "I can't get past the sign-in page."))
  const [result] = await turn.use({
    name: 'browser_help',
    input: { url },
    takesMs: 200,
    result: async () => {
      // The takeover names the same page as the question and gets a new id each time, so two
      // requests for help can be told apart.
      const { selected } = await turn.ask({
        question: turn.text(
          `AI 卡住了，需要你搭把手：请在网页上登录邮箱\n站点 / Site: ${url}\n登录之后点右上角的勾，我就接着做。`,
          `Please sign in to your mailbox on the page\nSite: ${url}\nTap the tick at the top right when you are done, and I go on.`,
        ),
        options: ['handled', 'reroute'].map((value) => ({ value, label: value })),
        browserTakeover: { id: randomUUID(), url, tabId: 'b-3' },
      })
      // An answer without a choice becomes 'skipped', which ends like 'reroute': the assistant
      // says that it tries another way.
      return selected[0] ?? 'skipped'
    },
  })
  await turn.say(
    result === 'handled'
      ? turn.text('谢谢，我接着做。', 'Thank you, I go on from here.')
      : turn.text('好，我换一条路试试。', 'All right, I try another way.'),
  )
}

export const browserDemos: Demo[] = [
  {
    words: /私密|验证码|private/i,
    zh: ['私密', '要一个只有你知道的值'],
    en: ['private', 'a value that only you know'],
    play: askPrivately,
  },
  {
    words: /接管|浏览器|take over|browser/i,
    zh: ['接管', '请你到网页上搭把手'],
    en: ['browser', 'a page where I need your hand'],
    play: askForHelp,
  },
]
