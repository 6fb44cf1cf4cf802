import { randomUUID } from 'node:crypto'
import { corridor } from '../../computer/corridor.ts'
import { pdfFile } from '../../computer/documents.ts'
import { picture } from '../../computer/picture.ts'
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { anything, object, oneOf, optional, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { relayFilesOf } from '../files/relayFiles.ts'
import { chatsOf, type Message } from './Chats.ts'
import { chatNamed } from './orders.ts'
import { tone } from './tone.ts'

type Part = Pick<Message, 'body' | 'type'> & Partial<Message>

const place = {
  coordinateSystem: 'WGS-84',
  lat: 30.2625,
  lng: 120.1445,
  name: '宝石山',
  address: '杭州市西湖区',
}

const markdown = `## 三家店的客流

| 店 | 本周 | 上周 |
| --- | ---: | ---: |
| 湖滨 | 4210 | 3980 |
| 武林 | 3120 | 3300 |

- 湖滨涨了 **5.8%**，周六最多
- 详细数据在 \`reports/week-23.md\`

\`\`\`ts
const growth = (now: number, before: number) => now / before - 1
\`\`\``

const gameInvitation = { title: '来下四子棋', description: '先连成四个的赢。' }
const gameLink = `pemberlo://miniapp/four-in-a-row?v=1&data=${Buffer.from(JSON.stringify(gameInvitation)).toString('base64url')}`

function file(world: World, name: string, bytes: Buffer, more: object = {}): Part {
  const { id } = relayFilesOf(world).keep(name, bytes)
  return { type: 'file', body: JSON.stringify({ fileId: id, name, size: bytes.length, ...more }) }
}

function photo(world: World, at: number, more: object = {}) {
  const [width, height] = at % 2 ? [480, 320] : [360, 480]
  return file(world, `山 ${at + 1}.png`, picture(width!, height!), { image: { width, height }, ...more })
}

/** Something of every kind that a chat can hold. */
const kinds: Record<string, (world: World) => Part[]> = {
  photo: (world) => [photo(world, 1)],
  photos(world) {
    const id = randomUUID()
    return Array.from({ length: 5 }, (_, i) => photo(world, i, { batch: { id, i, n: 5 } }))
  },
  video: (world) => [
    file(world, '走廊.mp4', corridor, { video: { width: 320, height: 180, durationMs: 4000 } }),
  ],
  voice: (world) => [file(world, 'voice.wav', tone(3), { voice: true, durationMs: 3000 })],
  file: (world) => [file(world, '结算页改版说明 v3.pdf', pdfFile(['结算页']))],
  sticker: (world) => [file(world, 'sticker.png', picture(120, 120), { sticker: { id: 's1' } })],
  place(world) {
    const thumb = relayFilesOf(world).keep('map.png', picture(600, 240)).id
    return [{ type: 'location', body: JSON.stringify({ ...place, thumb }) }]
  },
  code: () => [{ type: 'code', body: JSON.stringify({ lang: 'ts', code: 'export const answer = 42' }) }],
  contact: () => [{ type: 'text', body: '[个人名片] emma' }],
  record: (world) => [{ type: 'record', body: recordOf(world, true) }],
  miniApp: () => [{ type: 'text', body: `来一局？\n${gameLink}` }],
  reply: () => [{ type: 'text', body: markdown, agent: true }],
  approval: () => [
    { type: 'system', body: '报销单等你审批', quote: { oa: 'approval-1', org: 'org', kind: 'approval' } },
  ],
}

function recordOf(world: World, hasRecord: boolean): string {
  const item = (sender: string, part: Part) => ({ sender, at: world.clock.now(), ...part })
  const items = [
    item('lin', { type: 'text', body: '周六八点断桥集合' }),
    item('yuan', photo(world, 1)),
    item('ming', { type: 'location', body: JSON.stringify(place) }),
    ...(hasRecord ? [null, item('lin', { type: 'record', body: recordOf(world, false) })] : []),
  ]
  return JSON.stringify({ record: { title: '周末徒步的聊天记录', items } })
}

export const showOrders: Orders = {
  /** Lets somebody send one of everything, or something of one kind. An AI colleague's id makes it that one's. */
  show: order(
    object({
      ...whose,
      from: text,
      conv: optional(text),
      what: optional(oneOf(...Object.keys(kinds))),
      agentId: optional(text),
    }),
    (given, world) => {
      const from = accountOf(world, given.from)
      const chats = chatsOf(world)
      const chat = given.conv
        ? chatNamed(world, from, given.conv)
        : chats.direct(accountOf(world, given.account), from)
      const names = given.what ? [given.what] : Object.keys(kinds)
      const parts = names.flatMap((name) => kinds[name]!(world))
      const seqs = parts.map((part) => {
        const writer = part.agent && given.agentId ? { agentId: given.agentId } : {}
        return chats.post(chat, { sender: from.name, ...part, ...writer }).seq
      })
      return { conv: chat.id, seqs }
    },
    { 'Lin sends one of everything': { from: 'lin' } },
  ),

  /** Lets somebody send a message whose every field is given, be it broken. */
  post: order(
    object({ ...whose, from: text, conv: text, type: text, body: text, quote: optional(anything) }),
    ({ body, conv, from, quote, type }, world) => {
      const account = accountOf(world, from)
      const draft = { sender: account.name, type, body, ...(quote !== undefined && { quote }) }
      return { seq: chatsOf(world).post(chatNamed(world, account, conv), draft).seq }
    },
  ),
}
