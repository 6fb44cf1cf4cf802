/*
 * Runs the search for mailbox passwords over short chat texts, from single candidates up to whole
 * messages. Redaction needs a known label, a plausible secret and an address somewhere in the
 * text, so the cases vary these one at a time. The last table covers the way back to the screen,
 * where markers become bullets.
 */
import { describe, expect, test } from 'vitest'
import {
  detectMailCredentials,
  findLabelledEmails,
  findLabelledSecrets,
  isPlausibleSecret,
  redactMailCredentials,
  stripMailCredentialMarkers,
} from './credentialRedaction.ts'

describe('passwords of mailboxes are hidden before a text is kept', () => {
  // A secret found once behind a label is hidden wherever it occurs, even before the label.
  test.each([
    ['邮箱：A@b.com\n授权码：abcd efgh ijkl mnop', '邮箱：A@b.com\n授权码：•••'],
    ['a@b.com 授权码（16位） 是：abcd1234，帮我', 'a@b.com 授权码（16位） 是：•••，帮我'],
    ['a@b.com 授权码：abcd1234帮我加上', 'a@b.com 授权码：•••帮我加上'],
    ['a@b.com, app password is "abc123def456"', 'a@b.com, app password is "•••"'],
    ['a@b.com 授权码错了，换成 abcd1234', 'a@b.com 授权码错了，换成 •••'],
    ['a@b.com IMAP密码abcd1234', 'a@b.com IMAP密码•••'],
    ['abcd1234 a@b.com 授权码 abcd1234', '••• a@b.com 授权码 •••'],
    ['a@b.com 授权码 abcd1234 应用密码 abcd1234xy', 'a@b.com 授权码 ••• 应用密码 •••'],
    ['a@b.com 授权码 abcd1234 •••[mail-credential:r]', 'a@b.com 授权码 ••• •••'],
  ])('%j', (text, redacted) => expect(redactMailCredentials(text)).toBe(redacted))

  // Each text lacks one condition: an address, a letter among the digits, 16 letters where there
  // are only letters, an eighth character, a value not yet hidden, a known label, or any content.
  test.each([
    '授权码：abcd efgh ijkl mnop',
    'a@b.com 授权码：12345678',
    'a@b.com 授权码：password',
    'a@b.com 授权码：abc1234',
    'a@b.com 授权码：•••[mail-credential:abcd1234]',
    'a@b.com 我的密码 abcd1234',
    '  ',
  ])('%j stays', (text) => expect(redactMailCredentials(text)).toBe(text))

  // In aaaa1111bbbb the first secret covers 0 to 8 and the second starts at 4, which moves the end
  // to 12, so one set of bullets replaces all twelve characters.
  test('overlapping ones leave no piece behind', () =>
    expect(redactMailCredentials('a@b.com 授权码 aaaa1111 授权码 1111bbbb: aaaa1111bbbb')).toBe(
      'a@b.com 授权码 ••• 授权码 •••: •••',
    ))
})

test('addresses and passwords are paired in their order', () => {
  // Three secrets meet two addresses, so the third gets no pair, though it is still found.
  const text = '邮箱 a@b.com 授权码 abcd1234 Email address: C@d.org 授权码 efgh5678 授权码 ijkl9012'
  expect(findLabelledEmails(text)).toEqual(['a@b.com', 'c@d.org'])
  expect(findLabelledSecrets(text)).toEqual(['abcd1234', 'efgh5678', 'ijkl9012'])
  expect(detectMailCredentials(text)?.pairs).toEqual([
    { email: 'a@b.com', secret: 'abcd1234' },
    { email: 'c@d.org', secret: 'efgh5678' },
  ])
})

// Letters alone must number exactly 16; other mixtures need a letter and 8 to 64 visible ASCII
// characters.
test.each([
  ['abcdefghijklmnop', true],
  ['abcdefghijklmno', false],
  ['a1!@#$%^', true],
  ['a'.repeat(63).concat('1'), true],
  ['a'.repeat(64).concat('1'), false],
  ['12345678!', false],
  ['abcd123é', false],
  ['abcd1234•', false],
])('whether %j could be a password', (text, isPlausible) => expect(isPlausibleSecret(text)).toBe(isPlausible))

/**
 * Must equal the sentence in the code character for character, since it is removed by a literal
 * replacement.
 */
const hint =
  '(系统提示:授权码已收到并从消息中隐去,但宿主暂时无法安全保存,邮箱尚未添加完成 —— 请如实告知用户现在无法安全保存这条授权码,重启后需要重新提供;不要说已保存成功。)'

// A marker takes at most three bullets before it, so four stay four. An opening that meets a line
// break before its bracket is no marker, and a text left unchanged keeps its trailing blanks.
test.each([
  ['授权码 [mail-credential:r1] 好', '授权码 ••• 好'],
  ['授权码 ••••[mail-credential:r1]', '授权码 ••••'],
  [`授权码 •••\n\n\n${hint}\n`, '授权码 •••'],
  [`a \n\n\n\n[mail-credential:r]`, 'a\n\n•••'],
  ['[mail-credential:\n•  \n', '[mail-credential:\n•  \n'],
  ['a  \n\n\n', 'a  \n\n\n'],
])('%j is shown as %j', (text, shown) => expect(stripMailCredentialMarkers(text)).toBe(shown))
