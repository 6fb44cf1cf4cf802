/*
 * Fills the notebooks of three people when the sandbox starts, so that phones find notes of
 * different ages, folders and tags. Each sample becomes revision 1 of a note, dated back from the
 * current time by its hoursAgo. The notes go straight into Notes rather than through changeNote,
 * so no phone gets an event for them. One more note of demo is locked and has its cipher
 * ready-made.
 */
import type { Name } from '../../core/cast.ts'
import type { World } from '../../core/world.ts'
import { bodyOf, notesOf } from './notes.ts'

const hour = 3_600_000

/**
 * A sample may leave out folder, tags and pinned; it then gets an empty folder, no tags, and no
 * pinned entry at all in its metadata.
 */
interface Sample {
  title: string
  markdown: string
  hoursAgo: number
  folder?: string
  tags?: string[]
  pinned?: true
}

/**
 * A note's id comes from its place in the list, the first being demo-0, so putting a sample in
 * between renames those after it.
 */
const samples: Sample[] = [
  {
    title: '周会',
    folder: '工作/例会',
    tags: ['计划'],
    pinned: true,
    hoursAgo: 2,
    markdown: `## 这周
- [x] 和林夏过一遍 [[夏季新品]]
- [ ] 订周五的会议室
- [ ] 把 [[读书笔记|上次读到的]] 讲给大家

## 下周
| 谁 | 什么 |
| --- | --- |
| 林夏 | 样品 |
| 我 | 价目表 |`,
  },
  {
    title: '夏季新品',
    folder: '工作',
    tags: ['计划', '新品'],
    hoursAgo: 20,
    markdown: '柚子气泡水先上，冷泡茉莉等包装。\n\n> 价格比去年低一成，量要翻倍。\n\n下次在 [[周会]] 上定。',
  },
  {
    title: '读书笔记',
    folder: '家',
    tags: ['读书'],
    hoursAgo: 50,
    markdown: `# 慢慢来

**真正重要的事**很少着急。

1. 先写下来
2. 再放一天
3. 然后只做第一件

\`\`\`js
const next = list.find((item) => item.matters)
\`\`\``,
  },
  { title: '', hoursAgo: 100, markdown: '灯泡 E27，暖光\n猫粮\n锁着的那篇，密码是 sandbox' },
  {
    title: '徒步要带什么',
    tags: ['来自于AI'],
    hoursAgo: 5,
    markdown: '## 徒步要带什么\n\n- 水，每小时半升\n- 防风外套\n- 头灯和备用电池',
  },
  {
    title: '周六八点地铁口见',
    tags: ['来自于聊天'],
    hoursAgo: 30,
    markdown: '周六八点地铁口见，别忘了带伞。',
  },
  {
    title: '怎样煮一壶好茶',
    tags: ['来自于网页'],
    hoursAgo: 400,
    markdown: '水温八十五度，[第一泡十五秒](https://example.org/tea)，之后每泡加五秒。',
  },
]

/** What two others of the cast have written down. */
const others: Partial<Record<Name, Sample[]>> = {
  lin: [
    {
      title: '周末路线',
      folder: '徒步',
      tags: ['路线'],
      pinned: true,
      hoursAgo: 6,
      markdown: '## 断桥到宝石山\n\n- [x] 查天气\n- [ ] 借 [[装备|两顶帐篷]]\n\n雨大就改走苏堤。',
    },
    {
      title: '装备',
      folder: '徒步',
      hoursAgo: 70,
      markdown: '1. 头灯和备用电池\n2. 双人帐两顶\n3. 急救包\n\n放在二号仓。',
    },
    { title: '', hoursAgo: 120, markdown: '阿远生日 9 月 3 日' },
  ],
  chen: [
    {
      title: 'Month-end checklist',
      folder: 'Finance',
      tags: ['monthly'],
      pinned: true,
      hoursAgo: 4,
      markdown:
        '## Before the 28th\n\n- [x] Bank statements\n- [ ] Supplier invoices\n- [ ] Payroll, see [[Payroll dates]]',
    },
    {
      title: 'Payroll dates',
      folder: 'Finance',
      hoursAgo: 90,
      markdown: '| Month | Paid on |\n| --- | --- |\n| June | 30 |\n| July | 31 |',
    },
    { title: 'Good coffee near the office', hoursAgo: 200, markdown: 'The small place behind the station.' },
  ],
}

/**
 * The id also goes into the metadata as sourceId, so both are taken from here and stay the same at
 * each start.
 */
const locked = {
  id: 'demo-locked',
  cipher: {
    salt: 'AMAQWjVDXllfR2vCe3XSQw==',
    iv: 'Y1mz6X3n923M+ruv',
    data: 'xYc6W2PzNw7w/MFfNzQn6WCcZO3YakPxkBox+ZjSAA01LCw+niXPiRuNB/dUx6eS2QYCxVY8UtpsxjYuZeXNzRhZLRH4XlGlPvIH0XdbvqByRM4XnqMDq6CUjYofXwfG1xN7PRPjjNs9qlu7K0KUn7jHD2ueqB0PE2oiJuX4USTrEQYGRiee0UWazTfu/Q9zu2oDAg+cfMCIo9V0SvMOk/dq1TLl94xeNbbNzbFKVdJ3nbaH65ey',
  },
}

/** What the people of the cast have written and saved. */
export function startNotebook(world: World) {
  // Base revision 0 demands that the note does not exist yet, and using its id as mutation id is
  // enough since each is written once. The account must already be in the world.
  const add = (who: string, id: string, title: string, body: string, hoursAgo: number) =>
    notesOf(world.accounts.get(who)!).change(
      { id, baseRevision: 0, mutationId: id, content: { title, body, attachments: [] } },
      world.clock.now() - hoursAgo * hour,
    )
  // The order of adding sets the order in which phones receive the notes, whatever their age:
  // demo-0 comes first, though its date is just 7,200,000 ms ago.
  for (const [who, written] of Object.entries({ demo: samples, ...others }))
    for (const [at, { title, markdown, hoursAgo, folder = '', tags = [], pinned }] of written.entries())
      add(who, `${who}-${at}`, title, bodyOf({ folder, tags, ...(pinned && { pinned }) }, markdown), hoursAgo)
  // Its title and empty text are what noteContent demands of a locked note, so a phone can send it
  // back unchanged.
  add('demo', locked.id, 'Locked note', bodyOf({ cipher: locked.cipher, sourceId: locked.id }, ''), 200)
}
