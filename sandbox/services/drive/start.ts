/*
 * Fills drives and group files with sample content, dated back from the now that is passed in.
 * Three functions do it: one for a well-used own drive, one for two smaller ones, and one for a
 * group with files from several members. Contents are built from functions, go through keep, and
 * are then added to a space. A folder is an item without content, and has to be added before what
 * lies in it, since the inner items need its id.
 */
import { pdfFile, wordFile, workbook } from '../../computer/documents.ts'
import { picture } from '../../computer/picture.ts'
import type { Name } from '../../core/cast.ts'
import { png } from '../../core/png.ts'
import { Content, longVideo } from './contents.ts'
import type { Item, Space } from './Space.ts'

const minute = 60_000
const hour = 60 * minute
const day = 24 * hour
const megabyte = 2 ** 20

/** A shop front under an awning; each number gives other colours. */
const shopFront = (number: number) => () =>
  png(360, 270, (x, y) => {
    // Only the awning takes its colours from the number. Number 3 gives hue 141, and tone then
    // stays between 60 and 240, with the three channels a third of a turn apart.
    const hue = (number * 47) % 360
    const tone = (part: number) => 150 + 90 * Math.cos(((hue + part * 120) * Math.PI) / 180)
    if (y < 0.3) return [206, 222, 232]
    if (y < 0.42) return Math.floor(x * 9) % 2 ? [250, 248, 242] : [tone(0), tone(1), tone(2)]
    if (y > 0.88) return [120, 116, 112]
    // The bands for sky, awning and ground have returned by now, so the window starts at 0.42 and
    // the door ends at 0.88 without checking for it.
    const isWindow = Math.abs(x - 0.3) < 0.2 && y < 0.78
    const isDoor = Math.abs(x - 0.76) < 0.1 && y > 0.5
    return isWindow ? [178 - y * 60, 205 - y * 40, 214] : isDoor ? [92, 70, 58] : [232, 224, 210]
  })

const text = (words: string) => new Content(() => Buffer.from(words))

/**
 * Callers take keep off its object before passing it on, so it has to work without this.
 */
type Keep = (content: Content) => Content

/** What somebody keeps who has used their drive for a year: folders, pictures, documents, a long video, a full trash. */
export function fillOwnDrive(space: Space, keep: Keep, now: number) {
  // more is spread last, so it can set folder or trashedAt and would also win over the values
  // before it.
  const add = (name: string, ago: number, content?: Content, more: Partial<Item> = {}) =>
    space.add({ name, at: now - ago, ...(content && { content: keep(content) }), ...more }).id

  const photos = add('门店照片', 2 * day)
  for (const [shop, name] of ['湖滨', '武林', '西溪', '滨江', '城西', '钱江'].entries())
    add(`${name}店门头.png`, 2 * day + shop * hour, new Content(shopFront(shop)), { folder: photos })
  const minutes = add('会议记录', 4 * day)
  // Week 1 lies 52 weeks back and week 52 one week. The 52 files are more than a page of 40, so
  // this folder needs a second page.
  for (let week = 1; week <= 52; week++) {
    const name = `第${week}周 周会.md`
    add(name, (53 - week) * 7 * day, text(`# ${name}\n\n- 客流\n- 排班\n`), { folder: minutes })
  }
  // Four folders, one inside the other, with the lease in the innermost.
  const contracts = add('合同', 9 * day)
  const shops = add('门店租约', 9 * day, undefined, { folder: contracts })
  const signed = add('已签', 9 * day, undefined, { folder: shops })
  const archive = add('2025', 9 * day, undefined, { folder: signed })
  const lease = new Content(() => pdfFile(['湖滨店租赁合同', '租金与押金', '违约责任']))
  add('湖滨店租约.pdf', 9 * day, lease, { folder: archive })

  add('湖滨店开业全程.mp4', 3 * hour, longVideo(1900 * megabyte))
  add('宝石山.png', 5 * hour, new Content(() => picture(480, 320)))
  add('五月门店月报.docx', day, new Content(() => wordFile(['# 五月门店月报', '客流比四月多了一成。'])))
  const sales = {
    五月: [
      ['门店', '销售额'],
      ['湖滨', 3120],
      ['武林', 3300],
    ],
  }
  add('销售额.xlsx', 2 * day, new Content(() => workbook(sales)))
  add('Emma 的图标.zip', 11 * day, text('PK'))
  add('供应商名单 最后一版 真的是最后一版 不要再改了 2026-05-18 周敏审过.csv', 12 * day, text('名称,电话\n'))

  // The item was last changed 30 days before it went into the trash: one discarded 2 days ago has
  // an at of 32 days ago.
  const trash = (name: string, ago: number, content?: Content) =>
    add(name, ago + 30 * day, content, { trashedAt: now - ago })
  trash('旧灯箱设计.png', 2 * hour, new Content(shopFront(9)))
  trash('废片 01.mov', 2 * day, longVideo(640 * megabyte))
  trash('四月草稿.md', 6 * day + 20 * hour, text('# 草稿'))
  // Only the folder has trashedAt; the two files below are tied to the trash just by lying in it.
  const old = trash('2024 年活动', 3 * day)
  add('海报.png', 400 * day, new Content(shopFront(11)), { folder: old })
  add('报名表.csv', 400 * day, text('姓名\n'), { folder: old })
}

/** What two others of the cast keep there. */
export function fillSmallDrives(spaceOf: (name: Name) => Space, keep: Keep, now: number) {
  const fill = (name: Name, files: readonly (readonly [string, number, Content])[], folder: string) => {
    const space = spaceOf(name)
    const inside = space.add({ name: folder, at: now - 6 * day }).id
    // at is the place in the list here, not a time: the first two files stay in the root and the
    // rest go into the folder, so chen has just the lease in there.
    for (const [at, [file, ago, content]] of files.entries())
      space.add({ name: file, at: now - ago, content: keep(content), ...(at > 1 && { folder: inside }) })
  }
  const lin = [
    ['山顶延时.mp4', day, longVideo(86 * megabyte)],
    ['宝石山.png', 4 * hour, new Content(() => picture(480, 320))],
    ['报名表.xlsx', 3 * day, new Content(() => workbook({ 报名: [['明明', 2]] }))],
    ['路线.md', 4 * day, text('# 路线\n\n断桥 → 保俶塔 → 宝石山')],
  ] as const
  const budget = { Budget: [['Travel', 12800]] }
  const chen = [
    ['Q2 summary.docx', 7 * hour, new Content(() => wordFile(['# Q2 summary', 'Two shops above plan.']))],
    ['Budget.xlsx', day, new Content(() => workbook(budget))],
    ['Lease Lakeside.pdf', 9 * day, new Content(() => pdfFile(['Lease, Lakeside shop', 'Rent and deposit']))],
  ] as const
  fill('lin', lin, '去年的活动')
  fill('chen', chen, 'Contracts')
}

/** Files of several members, named as they once typed their names: not always in small letters. */
export function fillGroupFiles(space: Space, keep: Keep, now: number, members: readonly string[]) {
  // Places wrap around, and even ones get a capital. With three members, who(0) and who(3) are the
  // same person, written once with a capital and once as in members. The list mustn't be empty, or
  // there is no name to take.
  const who = (place: number) => {
    const name = members[place % members.length]!
    return { addedBy: place % 2 ? name : name.charAt(0).toUpperCase() + name.slice(1) }
  }
  const add = (name: string, ago: number, content: Content | undefined, more: Partial<Item>) =>
    space.add({ name, at: now - ago, ...(content && { content: keep(content) }), ...more }).id

  const route = add('路线', 3 * day, undefined, who(0))
  add('断桥到宝石山.md', 3 * day, text('# 路线\n\n断桥 → 保俶塔 → 宝石山'), { ...who(0), folder: route })
  // This folder has an origin and the one above has none, so the group has both cases of deletion:
  // this one may go with its photos, the other has to be emptied first.
  const shared = add('去年的照片', 2 * day, undefined, { ...who(1), origin: 'share' })
  for (const number of [3, 4, 5]) {
    const photo = new Content(shopFront(number))
    add(`IMG_20${number}.png`, 2 * day, photo, { ...who(1), origin: 'share', folder: shared })
  }
  add('集合地点.png', 3 * hour, new Content(() => picture(480, 320)), who(2))
  add('装备清单.xlsx', 7 * hour, new Content(() => workbook({ 清单: [['水', 4]] })), who(1))
  add('保险单.pdf', day, new Content(() => pdfFile(['团体意外险'])), { ...who(3), origin: 'share' })
  add('山顶延时.mp4', 2 * day, longVideo(86 * megabyte), who(0))
}
