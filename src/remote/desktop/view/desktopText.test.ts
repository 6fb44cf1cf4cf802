/*
 * Checks how a text of the app and a saying of the computer are translated, cleaned and clipped.
 */
import { expect, test } from 'vitest'
import { translateRemoteDesktopText } from './desktopText.ts'

/**
 * Knows one text and hands back the others as they are, the pattern with {name} and {text}
 * included.
 */
const tr = (text: string) => (text === '已连接' ? 'Connected' : text)

// In the third row the line breaks become one space and the direction mark goes, while {name}
// stays as it was said: it is part of a filled-in value, not of the pattern.
test.each([
  ['a text of the app', '已连接', 'Connected'],
  ['a known text of the computer', { said: '已连接' }, '林夏 的电脑：Connected'],
  [
    'a text of its own',
    { said: '登录已过期。\n\n\u202e请到 {name}' },
    '林夏 的电脑：登录已过期。 请到 {name}',
  ],
  ['a long one', { said: '重'.repeat(999) }, `林夏 的电脑：${'重'.repeat(100)}…`],
])('%s', (_, text, shown) =>
  expect(translateRemoteDesktopText(tr, text, { name: '林夏 的电脑', isFriends: true })).toBe(shown),
)

test('one’s own computer may say more', () => {
  // 999 characters are over the 100 that a friend's computer gets, but under the 2000 of one's
  // own.
  const said = '重'.repeat(999)
  expect(translateRemoteDesktopText(tr, { said }, { name: 'Mac', isFriends: false })).toBe(`Mac：${said}`)
})
