/*
 * Turns a table of single questions and answers into sessions of two messages each. For every row
 * it works out the folder, creates it if there is one, and lets Past write the question and the
 * reply.
 */
import type { Computer } from '../../computer/computer.ts'
import { filesOf } from '../../computer/files.ts'
import type { SessionTraits } from '../session.ts'
import { Past } from './past.ts'

/**
 * `id` names the session and also starts its message ids, so it must differ from the ids of the
 * other histories.
 */
interface Errand {
  id: string
  /**
   * Dates the question; the reply follows 24 seconds later, the step that Past takes after each
   * message.
   */
  hoursAgo: number
  /** In the user's own folder; empty for none. */
  folder: string
  /**
   * May be empty, as for `regex`, and is then passed on empty.
   */
  title: string
  question: string
  reply: string
}

const errands: readonly Errand[] = [
  {
    id: 'notes-offline',
    hoursAgo: 5,
    folder: 'projects/notes-app',
    title: '没有网络也能保存笔记',
    question: '地铁里写的笔记丢了，没网的时候也要能保存',
    reply: '现在先写进本机，连上网再同步。断网时标题旁边会有一个小圆点，同步完就消失。',
  },
  {
    id: 'website-signup',
    hoursAgo: 30,
    folder: 'projects/website',
    title: 'Newsletter sign-up',
    question: 'The sign-up form accepts addresses without a domain.',
    reply: 'It asked only for an "@". Now the browser checks the address, and the server checks it again.',
  },
  {
    id: 'old-website',
    hoursAgo: 400,
    folder: 'Archive/website',
    title: '旧网站的图片太大',
    question: '把旧网站的图片压小一点，备份盘快满了',
    reply: '1,204 张图片从 3.1 GB 变成 480 MB，肉眼看不出差别。原图在回收站里留 30 天。',
  },
  {
    id: 'regex',
    hoursAgo: 52,
    folder: '',
    title: '',
    question: '匹配中国大陆手机号的正则怎么写？',
    reply: '`^1[3-9]\\d{9}$`，十一位，第二位是 3 到 9。',
  },
]

/** Small things that were done on the side, in folders with names that are alike, and in none. */
export const errandSessions = (computer: Computer, now: number): SessionTraits[] =>
  errands.map(({ id, hoursAgo, folder, title, question, reply }) => {
    const files = filesOf(computer)
    // An empty `folder` short-circuits to '', so the session gets an empty `cwd` and no folder is
    // made. Without the check, `inHome` would be asked for a path to nothing.
    const cwd = folder && files.inHome(folder)
    if (cwd) files.makeFolder(cwd)
    const { messages } = new Past(id, now - hoursAgo * 3_600_000).user(question).reply(reply)
    return { id, world: 'code', title, cwd, messages }
  })
