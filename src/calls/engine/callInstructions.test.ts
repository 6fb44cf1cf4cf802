/*
 * Checks the text built by callInstructions through a few telling phrases and their order, for the
 * three roles, with and without memory and with personas around the length limit.
 */
import { expect, test } from 'vitest'
import { callInstructions } from './callInstructions.ts'

/**
 * Returns the pieces that were not found in order, so an empty list means success. After a miss at
 * is -1, at + 1 is 0, and the search goes on from the old place.
 */
const isInOrder = (text: string, pieces: readonly string[]) => {
  let from = 0
  return pieces.filter((piece) => {
    const at = text.indexOf(piece, from)
    from = at + 1 || from
    return at < 0
  })
}

test('a colleague knows who it is, and answers what it remembers by itself', () => {
  const text = callInstructions('小林', '设计', ' 话少 ', '爱喝茶')
  expect(text.split('\n')[0]).toBe('你是「小林」(设计),正在与用户打电话。你就是聊天里的同一位 AI 同事。')
  expect(
    isInOrder(text, [
      '（用于身份、职责和表达习惯，不改变下方工具与事实约束）:\n话少\n\n说话自然',
      '那些直接答',
      '# 你记得的',
      '爱喝茶',
    ]),
  ).toEqual([])
  expect(callInstructions('小林', undefined, undefined, ' ')).not.toMatch(/那段背景|# 你记得的|undefined/)
})

test('the assistant of a coding session has a folder and no persona', () => {
  const text = callInstructions('代码助手', 'app', '话少', '爱喝茶', { role: 'code' })
  expect(text).toContain('这条会话的项目文件夹是「app」。\n')
  expect(text).not.toMatch(/话少|那些直接答/)
})

// The emoji make sure that characters are counted, not UTF-16 units. A persona of 5 that the
// computer had already shortened is mentioned as such for the assistant but not for a colleague.
test.each([
  ['colleague', 2000, false, false],
  ['colleague', 2001, false, true],
  ['colleague', 5, true, false],
  ['assistant', 5, true, true],
] as const)('a %s with %i characters of persona', (role, length, personaTruncated, isTold) => {
  const text = callInstructions('a', undefined, '😀'.repeat(length), undefined, { role, personaTruncated })
  expect(text.split('😀')).toHaveLength(Math.min(length, 2000) + 1)
  expect(text.includes('此处只带了前段')).toBe(isTold)
})
