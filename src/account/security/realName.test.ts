/*
 * Runs typed names, typed identity numbers and server replies through their checks. In the name
 * and number tables the last column is the cleaned value, or `undefined` where the input must be
 * refused.
 */
import { expect, test } from 'vitest'
import { checkIdNumber, checkRealName, readRealNameStatus } from './realName.ts'

test.each([
  ['阿卜 ・ 买买提', '阿卜·买买提'],
  ['李\u200b雷', '李雷'],
  ['李', undefined],
  ['李'.repeat(31), undefined],
  ['Li Lei', undefined],
  ['·李雷', undefined],
  ['阿卜··提', undefined],
])('the name "%s" is sent as %s', (typed, sent) => {
  const checked = checkRealName(typed)
  expect(checked.ok ? checked.value : undefined).toBe(sent)
})

/** Half past midnight on the first of December, in China. */
const now = Date.UTC(2026, 10, 30, 16, 30)

test.each([
  ['full-width digits', '１１０１０５ 19491231-002ｘ', '11010519491231002X'],
  ['a wrong check character', '110105194912310021', undefined],
  ['the 30th of February', '110105199002300028', undefined],
  ['a leap day', '110105200002290005', '110105200002290005'],
  ['a leap day of another year', '110105200102290002', undefined],
  ['a birthday of today', '110105202612010006', '110105202612010006'],
  ['a birthday of tomorrow', '110105202612020001', undefined],
])('an identity number with %s', (_, typed, sent) => {
  // `now` is passed in so that the table doesn't age. The day called today begins in UTC 7.5 hours
  // after it, within the eight hours that are added for China; tomorrow begins 31.5 hours after it
  // and is refused.
  const checked = checkIdNumber(typed, now)
  expect(checked.ok ? checked.value : undefined).toBe(sent)
})

test.each([
  [
    { enabled: true, required: true, verified: false, reason: ' ' },
    { required: true, reason: null },
  ],
  [
    { enabled: true, required: true, verified: false, verifiedAt: -1, exempt: 1 },
    { verifiedAt: null, exempt: false },
  ],
  [{ enabled: true, required: 'yes', verified: false }, undefined],
])('a status of %j', (reply, status) => {
  // A flag that is no boolean, such as `'yes'`, spoils the whole reply, while a bad optional field
  // only falls back to null or false.
  const read = readRealNameStatus(reply)
  if (status) expect(read).toMatchObject(status)
  else expect(read).toBeUndefined()
})
