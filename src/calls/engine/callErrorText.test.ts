import { expect, test } from 'vitest'
import { workTime } from '#shared/testWorkTime.ts'
import { callErrorText, redactCallError } from './callErrorText.ts'

const jwt = 'eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiIxIn0.c2ln'
const pem = (label: string) => `-----BEGIN ${label}-----\nMIIabc\n-----END ${label}-----`

test.each([
  ['401 for Bearer abc.def=', '401 for [credential omitted]'],
  [`key ${pem('RSA PRIVATE KEY')} refused`, 'key [private key omitted] refused'],
  ['-----BEGIN PRIVATE KEY-----\nMII', '[private key omitted]'],
  ['bad data:image/png;name=a;base64,AA\nBB==', 'bad [media bytes omitted]'],
  ['key sk-abcdefghijkl123 is unknown', 'key [credential omitted] is unknown'],
  ['a task-force-of-many-people', 'a task-force-of-many-people'],
  [`(${jwt})`, '([credential omitted])'],
  ['Set-Cookie: a=b; c=d\nnext', 'Set-Cookie: [credential omitted]\nnext'],
  ['Authorization: Bearer abc', 'Authorization: [credential omitted]'],
  ['token=Bearer abc&x=1', 'token=[credential omitted]&x=1'],
  ['{"api_key": "a\\"b c","n":1}', '{"api_key": [credential omitted],"n":1}'],
  ['{\\"token\\":\\"abc\\",\\"n\\":1}', '{\\"token\\":[credential omitted],\\"n\\":1}'],
  ['密码：一二三，错了', '密码：[credential omitted]'],
  ['https://ann:pw@relay.example/x', 'https://[credential omitted]@relay.example/x'],
  [`got ${'Ab1+'.repeat(40)}!`, 'got [opaque payload omitted]!'],
])('%j is logged as %j', (text, redacted) => expect(redactCallError(text)).toBe(redacted))

test.each([
  [new Error(' a\n b '), 'a b'],
  [new Error(''), '-'],
  [undefined, '-'],
  ['😀 '.repeat(500), '😀 '.repeat(80)],
])('an error in one line', (error, line) => expect(callErrorText(error)).toBe(line))

test('a hostile message takes no time', () => {
  const started = workTime()
  for (const piece of [
    'eyJ',
    'eyJ-',
    'data:',
    'data:a;b=',
    'sk-',
    'token ',
    '-----BEGIN ',
    'http://a:',
    'A ',
    'basic ',
  ]) {
    callErrorText(piece.repeat(30_000))
  }
  expect(workTime() - started).toBeLessThan(2000)
})
