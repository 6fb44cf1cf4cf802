/*
 * Covers the way of a share from its parameters to a link and back, and from a message to cards.
 * `linkWith` builds links without the code under test, so they can also be written in ways that
 * `parseMiniAppShareUri` must refuse.
 */
import { expect, test } from 'vitest'
import { bytesToBase64 } from '../text/base64.ts'
import { validateLaunchParams } from './launchParams.ts'
import { miniAppShareMarkdown, miniAppShareUri, parseMiniAppShareUri } from './share.ts'
import { splitMiniAppLinks } from './shareLinks.ts'
import { clipShareTitle, isCleanShareText } from './shareTexts.ts'

const appId = 'four-in-a-row'
/**
 * The link of a share that has nothing but its app.
 */
const bare = `pemberlo://miniapp/${appId}`

/** A link as another client might write it. */
const linkWith = (json: string, version = 1) => {
  // Takes the JSON as it stands, neither sorted nor checked, and writes it as URL-safe base64
  // without padding.
  const base64 = bytesToBase64(new TextEncoder().encode(json))
  const data = base64.replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '')
  return `${bare}?v=${version}&data=${data}`
}

/**
 * `nested(2)` is `[[1]]`. Below `at`, the lists of `nested(7)` take depths 1 to 7 and the number
 * depth 8, as the root has depth 0.
 */
const nested = (depth: number): unknown => (depth === 0 ? 1 : [nested(depth - 1)])
/**
 * With the marks b and d, 16 and 15 keys join `a` and `c`: 33 in all, though no single object has
 * more than 16.
 */
const manyKeys = (count: number, mark: string) =>
  Object.fromEntries(Array.from({ length: count }, (_, at) => [`${mark}${at}`, 1]))
const shared = { c: 1 }
const cyclic: Record<string, unknown> = {}
cyclic.self = cyclic
const secret = 'Launch params cannot contain runtime identity, credentials or privileged keys.'

// A row without an error must be accepted. `JSON.parse` is used for `__proto__` because it makes
// an own member of it, where an object literal would set the prototype.
test.each([
  ['nothing', {}, undefined],
  ['a list', [], 'Launch params must be a JSON object.'],
  ['a date', { at: new Date(0) }, 'Launch params require plain JSON objects.'],
  ['no number', { at: Number.NaN }, 'Launch params must contain finite JSON without cycles.'],
  ['half a character', { at: '\ud83d' }, 'Launch params must contain finite JSON without cycles.'],
  ['the same thing twice', { a: shared, b: [shared] }, undefined],
  ['itself', cyclic, 'Launch params must contain finite JSON without cycles.'],
  ['eight levels', { at: nested(7) }, undefined],
  ['nine levels', { at: nested(8) }, 'Launch params exceed nesting or size limits.'],
  ['2049 numbers', { at: Array(2049).fill(1) }, 'Launch params exceed size limits.'],
  [
    '33 keys in all',
    { a: manyKeys(16, 'b'), c: manyKeys(15, 'd') },
    'Launch params exceed 32 total object keys.',
  ],
  ['a token', { Access_Token: 'a' }, secret],
  ['a nonce', { a: { 'bridge-nonce': 'a' } }, secret],
  ['a prototype', JSON.parse('{"__proto__":1}'), secret],
  ['a key without a name', { '': 1 }, secret],
  [
    'something that changes when read',
    Object.defineProperty({}, 'a', { get: () => 1, enumerable: true }),
    'Launch params cannot contain accessors.',
  ],
  ['more than 2 KiB', { at: '汉'.repeat(700) }, 'Launch params exceed 2 KiB UTF-8.'],
])('launch parameters with %s', (_, params, error) => {
  const result = validateLaunchParams(params)
  // The accepted value is a copy, hence a comparison by content and not by identity.
  expect(result).toEqual(error ? { ok: false, error } : { ok: true, value: params })
})

test('a link is the same for the same share, and leads back to it', () => {
  // A JavaScript object lists the key 9 before 10, but the link must have "10" first, since
  // canonical JSON sorts keys as strings.
  const share = {
    appId,
    title: '来一局 [快]',
    params: { b: 1, a: { d: null, c: '\u2028é"' }, '10': 1, '9': 2 },
  }
  const link = miniAppShareUri(share)
  expect(link).toBe(
    linkWith('{"title":"来一局 [快]","params":{"10":1,"9":2,"a":{"c":"\u2028é\\"","d":null},"b":1}}'),
  )
  expect(parseMiniAppShareUri(link)).toEqual(share)
  expect(miniAppShareMarkdown(share)).toBe(`[来一局 \\[快\\]](${link})`)
  expect(splitMiniAppLinks(miniAppShareMarkdown(share))).toEqual([{ type: 'miniapp', ...share }])
  // An empty title leaves nothing to encode, so the link goes without data.
  expect(miniAppShareUri({ appId, title: '' })).toBe(bare)
})

// The expected link is spelled out here, so a change that writer and reader make together is
// noticed as well.
test('a link is written as every other client writes it', () => {
  // Sorting goes by code units, so `B` comes before `b`. JSON writes 1e20 with all its digits, but
  // 1e21 as 1e+21.
  const share = {
    ...{ appId, title: '第 "1" 局', description: 'a/b' },
    params: {
      ...{ a: { b: {}, B: null }, 9: '\n\u001f\u007f\u2028🎲' },
      10: [1e21, 1e20, 1e-7, -0.5],
    },
  }
  const link = `${bare}?v=1&data=eyJ0aXRsZSI6IuesrCBcIjFcIiDlsYAiLCJkZXNjcmlwdGlvbiI6ImEvYiIsInBhcmFtcyI6eyIxMCI6WzFlKzIxLDEwMDAwMDAwMDAwMDAwMDAwMDAwMCwxZS03LC0wLjVdLCI5IjoiXG5cdTAwMWZ_4oCo8J-OsiIsImEiOnsiQiI6bnVsbCwiYiI6e319fX0`
  expect(miniAppShareUri(share)).toBe(link)
  expect(parseMiniAppShareUri(link)).toEqual(share)
})

// Blanks, needless escapes and 1.0 are valid JSON, but writing the share anew gives another text,
// so the link is refused. With spare bits, the last character R differs from the proper Q only in
// bits that belong to no byte. Padding and one key more already fail the pattern.
test.each([
  ['nothing more', bare, { appId }],
  ['a title', linkWith('{"title":"a"}'), { appId, title: 'a' }],
  ['another version', linkWith('{"title":"a"}', 2), undefined],
  ['another order', linkWith('{"description":"b","title":"a"}'), undefined],
  ['blanks', linkWith('{"title": "a"}'), undefined],
  ['an escape too many', linkWith('{"title":"\\u0061"}'), undefined],
  ['a number written otherwise', linkWith('{"params":{"a":1.0}}'), undefined],
  ['a title that is empty', linkWith('{"title":""}'), undefined],
  ['padding', `${linkWith('{"title":"ab"}')}=`, undefined],
  ['spare bits', linkWith('{"title":"a"}').replace(/.$/, 'R'), undefined],
  ['one key more', `${linkWith('{"title":"a"}')}&x=1`, undefined],
  ['a short id', 'pemberlo://miniapp/short', undefined],
])('a link with %s', (_, link, share) => expect(parseMiniAppShareUri(link)).toEqual(share))

// The long title has 70 characters; it goes back to the blank behind the 59 letters, so that no
// word is cut in two.
test.each([
  ['a line break becomes a blank', 'a\nb', 'a b'],
  ['a long title ends before its last blank', `${'a'.repeat(59)} ${'b'.repeat(10)}`, 'a'.repeat(59)],
  ['half a character is no title', '\ud83d', undefined],
  ['blanks are no title', ' \t', undefined],
])('%s', (_, text, title) => expect(clipShareTitle(text)).toBe(title))

// Each die takes two UTF-16 units, so 60 of them have a `length` of 120 and still fit.
test('a title is counted by what people take for characters', () => {
  expect(isCleanShareText('🎲'.repeat(60), 60)).toBe(true)
  expect(isCleanShareText('a'.repeat(61), 60)).toBe(false)
})

const card = { type: 'miniapp', appId }
const text = (content: string) => ({ type: 'text', text: content })

// A card swallows the line break behind it, while text keeps its own. A fence ends only at one of
// the same character that is at least as long; an open one reaches to the end of the text. A title
// in the link wins over the label. After eight cards, further links stay text.
test.each([
  ['between paragraphs', `Hi\n${bare}\nBye`, [text('Hi\n'), card, text('Bye')]],
  ['alone', bare, [card]],
  ['behind a word', `see ${bare}`, [text(`see ${bare}`)]],
  ['as an indented example', `    ${bare}`, [text(`    ${bare}`)]],
  ['in code', `\`\`\`\n~~~\n${bare}\n\`\`\`\n${bare}`, [text(`\`\`\`\n~~~\n${bare}\n\`\`\`\n`), card]],
  ['behind a shorter fence', `~~~~\n~~~\n${bare}`, [text(`~~~~\n~~~\n${bare}`)]],
  ['with a label', `[a \\] b](${bare})`, [{ ...card, title: 'a ] b' }]],
  ['with a label and a title', `[a](${linkWith('{"title":"b"}')})`, [{ ...card, title: 'b' }]],
  ['ten times', `${bare}\n`.repeat(10), [...Array(8).fill(card), text(`${bare}\n${bare}\n`)]],
])('a link %s', (_, message, parts) => expect(splitMiniAppLinks(message)).toEqual(parts))
