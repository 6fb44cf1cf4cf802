import { importTableToGroup } from '#composer/tables/importTableToGroup.ts'
import { CloudTablesScreen } from '#drive/lists/CloudListScreen.tsx'
import { CloudDriveScreen } from '#drive/screen/CloudDriveScreen.tsx'
import { NotebookRoom } from '#notebook/screen/NotebookRoom.tsx'
import type { forms } from './testForms.tsx'
import type { nextThings } from './testNextThings.tsx'
import { nothing, type Opens } from './testRooms.tsx'

/** What was made for those who sign in on this page is made once. */
const once = (make: (here: Parameters<Opens>[0]) => Promise<unknown>) => {
  let made: Promise<unknown> | undefined
  return (here: Parameters<Opens>[0]) => {
    made ??= make(here)
    return made
  }
}

const fillDrive = once(({ order }) => order('busyDrive'))
const drive: Opens = async (here) => {
  await fillDrive(here)
  return () => <CloudDriveScreen ctl={here.ctl} onBack={nothing} />
}

const addTables = once(async ({ ctl }) => {
  for (const title of ['到店价', '排班']) await importTableToGroup(ctl, [['店'], ['云岭']], { title })
})
const tables: Opens = async (here) => {
  await addTables(here)
  return () => <CloudTablesScreen ctl={here.ctl} onBack={nothing} />
}

const writeNotes = once(async ({ order }) => {
  for (const title of ['周会', '新品']) await order('write-note', { title, markdown: `${title}的内容` })
})
const notebook: Opens = async (here) => {
  await writeNotes(here)
  return () => <NotebookRoom ctl={here.ctl} onBack={nothing} />
}

export const driveForms: typeof forms = {
  'a folder of the drive': {
    open: drive,
    steps: ['新建', '新建文件夹', ['文件夹名', '秋季']],
    press: '确定',
  },
  'the name of a file': {
    open: drive,
    steps: [/^宝石山/, '重命名', ['新的文件名', '山.png']],
    press: '确定',
  },
  'another folder for a file': {
    open: drive,
    steps: [/^销售额/, '移动到…', /^合同/],
    press: /^移动到这里/,
    // Until then the sheet leads on through the folders; it closes in any case.
    also: /./,
    isTold: false,
  },
  'a column of a table': {
    open: tables,
    steps: [/^到店价/, '加列', ['列名', '渠道']],
    press: '加列',
  },
}

export const driveNextThings: typeof nextThings = {
  'another folder of the drive': {
    open: drive,
    steps: [/^门店照片/],
    detour: [/^合同/, ['搜索文件名', '半句'], /^返回上一级/, /^门店照片/],
  },
  'another table': {
    open: tables,
    steps: [/^到店价/],
    detour: [/^排班/, /云岭/, ['店', '半句'], '返回', /^到店价/],
  },
  'another note': {
    open: notebook,
    steps: [/^周会/],
    detour: [/^新品/, '更多操作', '双链图谱', '关闭面板', '返回笔记列表', /^周会/],
  },
}
