/*
 * Makes the everyday mail of the sandbox out of a short list of templates and the cast. A running
 * number picks the template and the round, and the round is written into subject, text, html and
 * file names, so any number of distinct letters comes from a few entries and no state is kept.
 * Plain letters with given words, such as those a phone sends, take a separate and simpler way to
 * the same Letter shape.
 */
import { cast } from '../../../core/cast.ts'
import { png } from '../../../core/png.ts'
import type { Address, Enclosure, Letter } from './Mailbox.ts'

export const addressOf = (username: string) => `${username}@163.com`

/**
 * The templates pick their senders from this list by position, up to people[4], so the cast needs
 * at least five members besides demo, and reordering it changes who writes which mail.
 */
const people: Address[] = cast
  .filter(({ username }) => username !== 'demo')
  .map(({ username, name }) => ({ name, address: addressOf(username) }))

const imageHost = 'https://img.juniper-mail.cn'

/**
 * Title and rows go into the markup unescaped, so they must already be valid HTML; only the
 * banner's path is encoded. A mail on this paper refers to two remote pictures, the banner and one
 * of a single pixel.
 */
const paper = (title: string, rows: string) => `<table width="600" align="center" cellpadding="8">
<tr><td><img src="${imageHost}/banner/${encodeURIComponent(title)}.png" alt="${title}" width="584"></td></tr>
<tr><td style="font-size:16px;color:#333"><h2>${title}</h2>${rows}</td></tr></table>
<img src="${imageHost}/seen.gif?to=you" width="1" height="1">`

interface Template {
  from: Address
  subject: string
  text: string
  html?: (number: number) => string
  enclosures?: (number: number) => Enclosure[]
}

const textFile = (filename: string, contentType: string, text: string): Enclosure => {
  // The size must count bytes, not characters: 地铁口 is 3 characters but 9 bytes in UTF-8. The
  // buffer is made once and handed out on each call, so readers must not write to it.
  const bytes = Buffer.from(text)
  return { filename, contentType, size: bytes.length, bytes: () => bytes }
}

/**
 * Drawn once at load and shared by all sketches, which differ only in their file names.
 */
const picture = png(320, 200, (x, y) => [90 + 120 * x, 140 + 60 * y, 170])
const sketch = (filename: string): Enclosure => ({
  filename,
  contentType: 'image/png',
  size: picture.length,
  bytes: () => picture,
})

const templates: Template[] = [
  {
    from: people[0]!,
    subject: '周六的路线，第 {n} 版',
    text: '知秋你好：\n\n路线改好了，第 {n} 版。早上七点在地铁口见，带够水。\n\n如果下雨就改到周日，我周五晚上再确认一次。\n\n林夏',
    enclosures: (number) => [
      textFile(`路线-${number}.csv`, 'text/csv', 'name,km\n地铁口,0\n茶亭,4.2\n山顶,7.9\n'),
    ],
  },
  {
    from: people[1]!,
    subject: 'Budget review, week {n}',
    text: 'Hi,\n\nthe numbers for week {n} are in. Travel is 4% over, everything else is fine. Limit online=5 for the shared reports, please.\n\nCould you look at rows 12 to 18 before Thursday?\n\nRachel',
    enclosures: (number) => [
      textFile(`budget-week-${number}.csv`, 'text/csv', 'item,planned,spent\ntravel,1200,1248\n'),
    ],
  },
  {
    from: { name: '青桐设计 通讯', address: 'news@juniper-mail.cn' },
    subject: '青桐月报 第 {n} 期',
    text: '本期内容：新办公室、三个项目的进展，以及一份书单。',
    html: (number) =>
      paper(
        `青桐月报 第 ${number} 期`,
        '<p>本期内容：新办公室、三个项目的进展，以及一份书单。</p><ul><li><a href="https://juniper-mail.cn/office">新办公室</a></li><li><a href="https://juniper-mail.cn/books">书单</a></li></ul>',
      ),
  },
  {
    from: people[4]!,
    subject: '请确认 {n} 月的考勤',
    text: '你好，\n\n{n} 月的考勤已经出来了，有一天缺下班打卡。请在周三前补一张申请单。\n\n周敏\n人事部',
  },
  {
    from: people[3]!,
    subject: 'Sketches for the landing page ({n})',
    text: 'Morning!\n\nTwo sketches attached. I like the second one more, it leaves room for the picture.\n\nEmma',
    enclosures: (number) => [sketch(`sketch-${number}a.png`), sketch(`sketch-${number}b.png`)],
  },
  {
    from: { name: 'Harbour Books', address: 'orders@harbour-books.net' },
    subject: 'Your order {n} has been sent',
    text: 'Your parcel is on its way and should arrive in three days.',
    html: (number) =>
      paper(
        'On its way',
        `<p>Order <b>${number}</b> has left our store and should arrive in three days.</p><blockquote>The Long Way Home, hardcover</blockquote><p><a href="https://harbour-books.net/orders/${number}">Follow the parcel</a></p>`,
      ),
  },
  {
    from: { name: '', address: 'no-reply@yunshang-trip.com' },
    subject: '行程提醒：{n} 号车厢',
    text: '您预订的列车将于明天 08:42 发车，{n} 号车厢。请提前 30 分钟到站。',
  },
  {
    from: people[2]!,
    subject: '回复：照片',
    text: '收到，谢谢！有几张特别好，我发到群里了。\n\n> 照片都在这里，一共 {n} 张。\n> 有想删的告诉我。\n\n阿远',
  },
]

const filled = (text: string, number: number) => text.replaceAll('{n}', String(number))

/** The ordinary mail with this number; the same each time. */
export function ordinaryLetter(number: number, to: Address, sentAt: number): Letter {
  // Expects a whole number from 0 up, as a negative one finds no template. With eight templates,
  // number 19 takes the one at index 3 in round 3, since 19 = 2 × 8 + 3 and rounds count from 1.
  const { from, subject, text, html, enclosures } = templates[number % templates.length]!
  const round = Math.floor(number / templates.length) + 1
  const body = filled(text, round)
  return {
    subject: filled(subject, round),
    from: [from],
    to: [to],
    sentAt,
    snippet: body.replace(/\s+/g, ' ').slice(0, 160),
    // Html is rendered anew on each call, while the enclosures below are made along with the
    // letter.
    content: () => ({ text: body, ...(html && { html: html(round) }) }),
    ...(enclosures && { enclosures: enclosures(round) }),
  }
}

/**
 * Leaves out cc only when it is undefined; an empty list is kept as an empty list. The snippet
 * turns each run of blanks and line breaks into one space before it is cut to 160 characters.
 */
export const plainLetter = (
  from: Address,
  to: Address[],
  { subject, text, cc, sentAt }: { subject: string; text: string; cc?: Address[]; sentAt: number },
): Letter => ({
  subject,
  from: [from],
  to,
  ...(cc && { cc }),
  sentAt,
  snippet: text.replace(/\s+/g, ' ').slice(0, 160),
  content: () => ({ text }),
})
