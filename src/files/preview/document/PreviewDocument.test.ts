/*
 * Drives PreviewDocument with a fake loader and a fake parser whose answers the tests give by
 * hand. That makes the order of answers, failures and closing a matter of the test, not of timing.
 * The helpers record what was loaded and asked, and the tests compare these records with the
 * snapshot.
 */
import { expect, test } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import type { ParsedPreview } from '../parsing/messages.ts'
import { PreviewDocument } from './PreviewDocument.ts'

const MiB = 1024 * 1024

interface Given {
  name?: string
  size?: number
  file?: Blob
  allowLargeSpreadsheet?: boolean
}

/**
 * Every parse request lands in `asked` with its own answer and fail, and stays pending until one
 * of them is called. `loads` keeps the signal of each fetch.
 */
function preview({ name = 'a.xlsx', size = 0, file = new Blob(['PK']), ...more }: Given = {}) {
  const asked: { sheet: number; page?: object; answer: (names?: string[]) => void; fail: () => void }[] = []
  const loads: AbortSignal[] = []
  const parser = {
    cancel: () => {},
    runPreviewParse: ({ sheet, page }: { sheet: number; page?: object }) =>
      new Promise<ParsedPreview>((resolve, reject) => {
        const answer = (sheetNames = ['a', 'b', 'c']) =>
          resolve({ kind: 'sheet', sheet, sheetNames, rows: [], clipped: false, total: { rows: 0, cols: 0 } })
        asked.push({ sheet, ...(page && { page }), answer, fail: () => reject(new Error('读不出这张表')) })
      }),
  }
  const load = async (signal: AbortSignal) => {
    loads.push(signal)
    return file
  }
  return { asked, loads, document: new PreviewDocument({ name, size, load, parser, ...more }) }
}

/**
 * The promise of open() isn't awaited, for it stays pending until the test answers the parse;
 * settled() lets the steps before that run.
 */
async function opened(given?: Given) {
  const found = preview(given)
  void found.document.open()
  await settled()
  return found
}

const compoundFile = Uint8Array.of(0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1)
/**
 * Gives one 16-bit unit for each character, so the Blob holds the name in two bytes per letter.
 */
const wide = (text: string) => Uint16Array.from(text, (char) => char.charCodeAt(0))

// The last column counts fetches: 0 where name or known size already decides, 1 where the bytes
// had to be seen. The parser is asked in none of these cases.
test.each([
  ['a kind that nobody shows', { name: 'a.pptx' }, '这个格式暂时看不了', 0],
  ['a size that is known', { size: 16 * MiB }, '文件太大，无法预览，请下载后打开', 0],
  [
    'a size that turns out',
    { file: new Blob([new Uint8Array(16 * MiB)]) },
    '文件太大，无法预览，请下载后打开',
    1,
  ],
  ['other bytes than the name says', { file: new Blob(['text']) }, '这个文件打不开,可能已经损坏', 1],
  [
    'other bytes than a document has',
    { name: 'a.docx', file: new Blob(['text']) },
    '这个文件打不开,可能已经损坏',
    1,
  ],
  [
    'a page of a web system that is called a workbook',
    { name: 'a.xls', file: new Blob(['<html><table><tr><td>订单</td></tr></table>']) },
    '这种格式在这里看不了，请用其他应用打开',
    1,
  ],
  ['half a workbook', { name: 'a.xls', file: new Blob(['\0\0\0\0']) }, '这个文件打不开,可能已经损坏', 1],
  [
    'a document with a password',
    { name: 'a.docx', file: new Blob([compoundFile, wide('EncryptedPackage')]) },
    '这个文件有密码，请用其他应用打开',
    1,
  ],
  [
    'a document of old with a new name',
    { name: 'a.docx', file: new Blob([compoundFile, wide('WordDocument')]) },
    '这种格式在这里看不了，请用其他应用打开',
    1,
  ],
])('%s', async (_, given, why, loads) => {
  const found = await opened(given)
  expect(found.document.snapshot()).toMatchObject({ phase: 'error', why })
  expect(found.loads).toHaveLength(loads)
  expect(found.asked).toHaveLength(0)
})

// Choosing sheet 2 aborts the signal of sheet 1, so the late answer of asked[1] is dropped. The
// chosen number changes at once, while the old document stays until asked[2] answers.
test('the sheet that was chosen last is shown, whichever answer comes last', async () => {
  const { asked, document } = await opened()
  asked[0]!.answer()
  await settled()
  document.selectPreviewSheet(1)
  document.selectPreviewSheet(2)
  expect(document.snapshot()).toMatchObject({ phase: 'ready', sheet: 2 })
  asked[2]!.answer()
  asked[1]!.answer()
  await settled()
  expect(document.snapshot()).toMatchObject({ phase: 'ready', document: { sheet: 2 } })
})

// The file and the sheet names survive the failure, so retry() parses sheet 1 again as asked[2]
// instead of fetching: one load in all.
test('one sheet that can’t be read leaves the way to the others', async () => {
  const { asked, loads, document } = await opened()
  asked[0]!.answer()
  await settled()
  document.selectPreviewSheet(1)
  asked[1]!.fail()
  await settled()
  expect(document.snapshot()).toMatchObject({
    phase: 'error',
    why: '读不出这张表',
    sheetNames: ['a', 'b', 'c'],
  })
  document.retry()
  asked[2]!.answer()
  await settled()
  expect(document.snapshot()).toMatchObject({ phase: 'ready', sheet: 1 })
  expect(loads).toHaveLength(1)
})

// The two bytes of the head push the file just over 16 MiB, so the first request already carries a
// page, at 0 and 0.
test('a large workbook comes page by page', async () => {
  const file = new Blob(['PK', new Uint8Array(16 * MiB)])
  const { asked, document } = await opened({ file, allowLargeSpreadsheet: true })
  document.showPreviewPage(400, 60)
  expect(asked.map(({ page }) => page)).toEqual([
    { offset: 0, colOffset: 0 },
    { offset: 400, colOffset: 60 },
  ])
})

// One signal covers both the fetch and the parse of open(), so closing after the fetch still
// discards the answer.
test('what is closed while it loads stays closed, and nobody fetches on', async () => {
  const { asked, loads, document } = await opened()
  document.close()
  asked[0]!.answer()
  await settled()
  expect(document.snapshot().phase).toBe('loading')
  expect(loads[0]!.aborted).toBe(true)
})
