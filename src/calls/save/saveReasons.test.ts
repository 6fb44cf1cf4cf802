/*
 * Stored reasons go through translateSaveReason with the real English texts, once in a table of
 * exact results and once with a text nested far too deep.
 */
import { beforeAll, expect, test } from 'vitest'
import { prepareEnglish, setLocale, tr } from '#i18n/locale.ts'
import { translateSaveReason } from './saveReasons.ts'

// The English texts have to be loaded before the table's tests call tr.
beforeAll(async () => {
  await prepareEnglish()
  setLocale('en')
})

test.each([
  ['手机上的录音文件已丢失', 'The recording file on this phone was lost'],
  [
    '录音已从头重传 2 遍仍没能存到电脑上：电脑上的临时录音文件一直停在 77 字节（电脑上那条记录还显示「正在上传」）',
    "The recording was uploaded again 2 times and still couldn't be stored on the computer: The unfinished recording on the computer stays at 77 bytes (the record on the computer still says that it is uploading)",
  ],
  ['读取录音段失败：HTTP 500', "A segment of the recording couldn't be read: HTTP 500"],
  ['EACCES: permission denied', 'EACCES: permission denied'],
])('%s', (reason, english) => expect(translateSaveReason(reason, tr)).toBe(english))

// Depths 0 to 5 take off one prefix each and depth 6 returns the rest as it is, so 50,000 prefixes
// make only seven calls.
test('a computer that nests its words without end is shown all the same', () => {
  const endless = '放弃未完成：'.repeat(50_000)
  expect(translateSaveReason(endless, tr)).toContain('Discard not finished')
})
