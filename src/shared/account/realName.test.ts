/*
 * Checks how typed names and identity numbers are normalized and then matched, and that the
 * exported weights and check characters fit together.
 */
import { expect, test } from 'vitest'
import {
  idCheckCharacters,
  idCheckWeights,
  idNumberPattern,
  normalizeIdNumber,
  normalizeRealName,
  realNamePattern,
} from './realName.ts'

test.each([
  ['李 雷\u200b', '李雷', true],
  ['阿卜\u30fb买买提', '阿卜\u00b7买买提', true],
  [
    '一\u2022二\u25cf三\uff0e四.五\u2027六\u2219七',
    '一\u00b7二\u00b7三\u00b7四\u00b7五\u00b7六\u00b7七',
    true,
  ],
  ['阿卜..提', '阿卜\u00b7\u00b7提', false],
  ['.李雷', '\u00b7李雷', false],
  ['李Lei', '李Lei', false],
  [undefined, '', false],
])('the name %j', (typed, name, valid) => {
  // Normalizing doesn't make a name valid: doubled or leading dots survive it and fail the
  // pattern.
  expect(normalizeRealName(typed)).toBe(name)
  expect(realNamePattern.test(name)).toBe(valid)
})

const passes = (id: string) => {
  // For 11010519491231002 the sum is 167, and 167 % 11 is 2, which picks X.
  const sum = idCheckWeights.reduce((total, weight, at) => total + weight * Number(id[at]), 0)
  return idNumberPattern.test(id) && idCheckCharacters[sum % 11] === id[17]
}

test('an identity number is checked by its last character', () => {
  expect(normalizeIdNumber('１１０１０５ 19491231-002ｘ\u200b')).toBe('11010519491231002X')
  expect(passes('11010519491231002X')).toBe(true)
  // Raises each digit in turn by one, with 9 becoming 0; every such slip must be noticed.
  for (let at = 0; at < 17; at++) {
    const id = '11010519491231002X'
    expect(passes(id.slice(0, at) + ((Number(id[at]) + 1) % 10) + id.slice(at + 1))).toBe(false)
  }
  // Month 13, a leading zero, and one character too many.
  for (const wrong of ['11010519491331002X', '01010519491231002X', '110105194912310021X']) {
    expect(idNumberPattern.test(wrong)).toBe(false)
  }
})
