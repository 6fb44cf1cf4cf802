/*
 * Runs each error through both readers, since the text and the field must agree: a field is only
 * named when there is also a text to show. An inherited property name such as toString must not
 * pass as a field.
 */
import { expect, test } from 'vitest'
import { moderationErrorText, moderationFieldOf } from './moderation.ts'

const tooLarge = '图片太大（超过 20MB），请换一张小一点的图片'

test.each([
  [{ code: 'CONTENT_REJECTED', field: 'user.nickname' }, '昵称包含不适宜内容，请修改后再试', 'user.nickname'],
  [{ code: 'CONTENT_REJECTED', field: 'user.nick' }, undefined, undefined],
  [{ code: 'CONTENT_REJECTED', field: 'toString' }, undefined, undefined],
  [{ code: 'IMAGE_TOO_LARGE' }, tooLarge, undefined],
  [{ code: 'IMAGE_TOO_LARGE', field: 'user.avatar' }, tooLarge, 'user.avatar'],
  [{ code: 'OTHER', field: 'user.avatar' }, undefined, undefined],
  ['CONTENT_REJECTED', undefined, undefined],
])('%j', (error, text, field) => {
  expect(moderationErrorText(error)).toBe(text)
  expect(moderationFieldOf(error)).toBe(field)
})
