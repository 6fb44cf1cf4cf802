/*
 * Tables of steps through the drive, the cloud tables and the notebook: one fills in forms up to
 * the button that sends, the other goes from an open thing to another and back. Openers put data
 * in place first and then return the function that draws the screen. The labels in the steps must
 * therefore match what was written there.
 */
import { importTableToGroup } from '#composer/tables/importTableToGroup.ts'
import { CloudTablesScreen } from '#drive/lists/CloudListScreen.tsx'
import { CloudDriveScreen } from '#drive/screen/CloudDriveScreen.tsx'
import { NotebookRoom } from '#notebook/screen/NotebookRoom.tsx'
import type { forms } from './testForms.tsx'
import type { nextThings } from './testNextThings.tsx'
import { nothing, type Opens, once } from './testRooms.tsx'

/** With what is renamed and moved there. */
const fullDrive: Opens = async ({ ctl, order }) => {
  await order('busyDrive')
  return () => <CloudDriveScreen ctl={ctl} onBack={nothing} />
}

const tables = once(async ({ ctl }) => {
  // One import is awaited before the next starts. The row 云岭 is the cell that the detour through
  // 排班 taps.
  for (const title of ['到店价', '排班']) await importTableToGroup(ctl, [['店'], ['云岭']], { title })
  return () => <CloudTablesScreen ctl={ctl} onBack={nothing} />
})

const notebook = once(async ({ ctl, order }) => {
  for (const title of ['周会', '新品']) await order('write-note', { title, markdown: `${title}的内容` })
  return () => <NotebookRoom ctl={ctl} onBack={nothing} />
})

/**
 * testForms spreads this table into its own. Its type is imported as a type only, so no cycle
 * arises when the code runs.
 */
export const driveForms: typeof forms = {
  'a folder of the drive': {
    open: fullDrive,
    steps: ['新建', '新建文件夹', ['文件夹名', '秋季']],
    press: '确定',
  },
  'the name of a file': {
    open: fullDrive,
    steps: [/^宝石山/, '重命名', ['新的文件名', '山.png']],
    press: '确定',
  },
  'another folder for a file': {
    open: fullDrive,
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

/**
 * A detour has to end with the tap that opened the thing, here /^门店照片/ both times.
 */
export const driveNextThings: typeof nextThings = {
  'another folder of the drive': {
    open: once(fullDrive),
    steps: [/^门店照片/],
    detour: [/^合同/, ['搜索文件名', '半句'], /^返回上一级/, /^门店照片/],
  },
  'another table': {
    open: tables,
    steps: [/^到店价/],
    detour: [/^排班/, /云岭/, ['店', '云岭的半句'], '返回', /^到店价/],
  },
  'another note': {
    open: notebook,
    steps: [/^周会/],
    detour: [/^新品/, '更多操作', '双链图谱', '关闭面板', '返回笔记列表', /^周会/],
  },
}
