/*
 * Supplies the contents, without makers or times, that a full workbench starts with. Files are
 * kept in the world's relay store first and then described through attachmentsOf, so making the
 * contents also leaves files in that store. The order of the list matters, since its first three
 * entries are picked out by place to be commented on.
 */
import { corridor } from '../../computer/corridor.ts'
import { pdfFile, wordFile, workbook } from '../../computer/documents.ts'
import { picture } from '../../computer/picture.ts'
import type { World } from '../../core/world.ts'
import { relayFilesOf } from '../files/relayFiles.ts'
import { attachmentsOf } from './attachments.ts'
import type { Version } from './records.ts'

type Content = Pick<Version, 'attachment' | 'kind' | 'text' | 'title' | 'url'>

const report = `## 结论

三家店的客流都在涨，**湖滨最快**。

| 店 | 本周 | 上周 |
| --- | ---: | ---: |
| 湖滨 | 4210 | 3980 |
| 武林 | 3120 | 3300 |

1. 周六多排一个人
2. 每单配送从 $5 涨到 $6，退款跟着多了

\`\`\`ts
const growth = (now: number, before: number) => now / before - 1
\`\`\``

const signed =
  '门店照片打包在 https://files.example.cn/week-24.zip?X-Amz-Signature=9f2c41&Expires=1790000000，密码见群公告。看完请在下面留言。'

const stock = {
  备货: [
    ['商品', '湖滨', '武林', '北站'],
    ['礼袋', 100, 80, 60],
    ['蛋糕', 3, 2, 2],
    ['气球', 200, 150, 150],
    ['纸杯', 900, 700, 650],
  ],
}

const budget = [
  '# 活动预算说明',
  '三家店一共 18,600 元，比去年少一成。',
  '礼袋占一半，其余是蛋糕、布置和海报。',
]

/**
 * The script at the end overwrites the text of the page, so the heading and the line under it last
 * only where scripts don't run.
 */
const party = `<!doctype html><title>周年庆</title>
<style>body { margin: 0; background: #fff4e0; color: #6b2f1a } h1 { font-size: 44px; margin: 36px } p { margin: 36px; font-size: 24px }</style>
<h1>三周年，到店有礼</h1><p>6 月 18 日早上九点开门</p><script>document.body.textContent = ''</script>`

const subjects = [
  '晨会记录',
  '陈列检查',
  '退货原因',
  '会员访谈',
  '排班表',
  '竞品观察',
  '促销复盘',
  '客诉摘要',
  '巡店',
]
const weeks = ['第 24 周', '第 23 周', '第 22 周', '第 21 周']

function fileOf(world: World, name: string, bytes: Buffer, more: object = {}) {
  // The file has to be kept before attachmentsOf can describe it by its id.
  const { id } = relayFilesOf(world).keep(name, bytes)
  const [{ kind, ...attachment }] = attachmentsOf(world, [id]) as [ReturnType<typeof attachmentsOf>[0]]
  // Sound becomes a file, as a version has no audio kind. What is in more goes last and so adds to
  // the attachment or replaces parts of it, such as the thumb and duration of the video.
  return { kind: kind === 'audio' ? ('file' as const) : kind, attachment: { ...attachment, ...more } }
}

/** One result of every kind, then as many notes as a group writes in a month. */
export function resultContents(world: World): Content[] {
  // Kept as a file of its own, but used only by its id, as the thumb of the video.
  const cover = relayFilesOf(world).keep('cover.png', picture(320, 180)).id
  const link = 'https://docs.example.cn/shops/plan'
  const first: Content[] = [
    { kind: 'text', title: '门店客流周报', text: report },
    { kind: 'text', title: '', text: signed },
    { kind: 'link', title: '新店选址计划', text: link, url: link },
    { title: '宝石山店门头', text: '早上八点拍的', ...fileOf(world, '门头.png', picture(480, 320)) },
    { title: '', text: '', ...fileOf(world, '动线.mp4', corridor, { thumb: cover, durationMs: 4000 }) },
    { title: '改版说明', text: '', ...fileOf(world, '结算页改版说明 v3.pdf', pdfFile(['结算页'])) },
    { title: '三家店备货清单', text: '', ...fileOf(world, '三家店备货清单.xlsx', workbook(stock)) },
    { title: '活动预算说明', text: '', ...fileOf(world, '活动预算说明.docx', wordFile(budget)) },
    { title: '周年庆活动页', text: '', ...fileOf(world, '周年庆活动页.html', Buffer.from(party)) },
  ]
  // Goes subject by subject, with the four weeks of each in a row: 9 subjects give 36 notes.
  const notes = subjects.flatMap((subject) =>
    weeks.map((week): Content => {
      const text = `${subject}，${week}。\n\n- 湖滨：按计划\n- 武林：少一个人\n- 北站：周三停电两小时`
      return { kind: 'text', title: `${subject} · ${week}`, text }
    }),
  )
  // 9 and 36 make 45, so the last five fall away: the oldest week of the eighth subject and all
  // four of the ninth.
  return [...first, ...notes].slice(0, 40)
}
