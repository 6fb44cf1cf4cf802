/*
 * Fills a new sandbox with four documents, so that the demo account meets each way of having one:
 * its own, shared as editor, shared as viewer, and through a group. The helpers build nodes,
 * blocksOf turns these into numbered blocks, and each document then gets its readers and its age.
 * Nothing here passes through checkNode, so the trees must keep to its rules by themselves.
 */
import type { World } from '../../core/world.ts'
import { chatsOf } from '../messaging/Chats.ts'
import { blocksOf, documentsOf, line, type Node } from './documents.ts'

const hour = 3_600_000

const paragraph = (...content: Node[]): Node => ({ type: 'paragraph', content })
const heading = (level: number, words: string): Node => ({
  type: 'heading',
  attrs: { level },
  content: line(words),
})
/**
 * The words sit in a paragraph, since a list item may hold blocks but no bare text.
 */
const item = (words: string): Node => ({ type: 'listItem', content: [paragraph(...line(words))] })
/**
 * Without a value for checked, the node has no attrs at all, which differs from an unticked false.
 */
const task = (words: string, checked?: boolean): Node => ({
  type: 'taskItem',
  ...(checked !== undefined && { attrs: { checked } }),
  content: [paragraph(...line(words))],
})

/**
 * Made once for the module and shared by all worlds that start, so code that edits a block has to
 * replace its node and leave this one as it is.
 */
const opening: Node[] = [
  heading(1, '开业前一周'),
  paragraph(
    { type: 'text', text: '6 月 27 日', marks: [{ type: 'bold' }] },
    ...line('开门迎客。下面每一项都写了负责人，进度直接改在这里，'),
    {
      type: 'text',
      text: '清单',
      marks: [{ type: 'link', attrs: { href: 'https://example.com/checklist' } }],
    },
    ...line('也在群里。'),
  ),
  heading(2, '还没定的事'),
  {
    type: 'taskList',
    content: [
      task('收银机联网测试，阿远', true),
      task('首日赠品清单，林夏', false),
      task('冷柜到货后试机一晚'),
    ],
  },
  {
    type: 'blockquote',
    content: [
      paragraph(...line('供货方说冷柜最晚 24 日到。')),
      paragraph(...line('超过这天，就先借城西店那台。')),
    ],
  },
  { type: 'codeBlock', content: line('收银机   192.168.8.31\n小票机   192.168.8.20:9100') },
  heading(2, '当天分工'),
  {
    type: 'bulletList',
    content: [item('8:30 开门前检查：灯、冷柜、价签'), item('10:00 剪彩'), item('14:00 第一次补货')],
  },
  { type: 'horizontalRule' },
  paragraph(...line('晚上九点碰头，把当天的客流和缺货记下来')),
]

/** What the cast has written: by the demo account, shared with it, and in one of its groups. */
export function startDocuments(world: World) {
  const documents = documentsOf(world)
  const now = world.clock.now()
  const demo = world.accounts.get('demo')!
  // The chats must be there already: a missing group makes this throw, and with it the start.
  const group = (title: string) =>
    chatsOf(world)
      .of(demo)
      .find((chat) => chat.group?.title === title)!.id

  const shop = documents.add('chen', '湖滨店开业筹备', { blocks: blocksOf(opening) })
  shop.people.set('demo', 'editor').set('lin', 'editor')
  // Ages count back from the world's clock, so the documents look equally recent whenever a
  // sandbox starts.
  shop.updatedAt = now - 2 * hour

  const notes = documents.add('demo', '周报草稿', {
    blocks: blocksOf([heading(1, '这周做了什么'), paragraph(...line('新版图标定稿，电池那个少了一条线。'))]),
  })
  notes.updatedAt = now - 26 * hour

  const rules = documents.add('zhou', '差旅报销规定', {
    blocks: blocksOf([
      paragraph(...line('高铁二等座，住宿按城市标准。')),
      { type: 'orderedList', content: [item('先提交行程'), item('回来后一周内贴票')] },
    ]),
  })
  rules.people.set('demo', 'viewer')
  rules.updatedAt = now - 9 * 24 * hour

  const hike = documents.add('yuan', '徒步装备清单', {
    blocks: blocksOf([
      { type: 'taskList', content: [task('水', true), task('垃圾袋', false), task('雨衣')] },
    ]),
  })
  // Nobody is named as a reader here; the demo account gets at it as a member of the group.
  hike.groups.add(group('周末徒步'))
  hike.updatedAt = now - 30 * hour
}
