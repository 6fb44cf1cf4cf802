/*
 * Tests the functions behind the rows of a chat without rendering: what row a message makes, what
 * its body holds, how a text is cut into cards and links, and which names mean one member. The
 * helpers at the top build a complete, ordinary message, so that a case states only what differs
 * from it.
 */
import { describe, expect, test } from 'vitest'
import { peopleNames } from '#people/contacts/names.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { resultShareMarkdown } from '#shared/results/resultShare.ts'
import { everydayTexts } from '#shared/text/gallery/everydayTexts.ts'
import { withdrawnIn, withoutWithdrawn } from '../../data/threads/withdrawn.ts'
import { joinedDraft } from './appendToDraft.ts'
import { hasFormulaOrDiagram, linkPieces } from './linkPieces.ts'
import { mentionTokens } from './mentionTokens.ts'
import { isFramed, messageContent } from './messageContent.ts'
import { recordItems } from './recordItems.ts'
import { rowKind } from './rowKind.ts'
import { textParts, wordsToFold } from './textParts.ts'

/**
 * The changes are spread last, so a case can replace any field.
 */
const message = (changes: Partial<ImMessage>): ImMessage => ({
  seq: 1,
  id: '1',
  sender: 'lin',
  type: 'text',
  body: '你好',
  at: 1,
  ...changes,
})
/**
 * The ending of the name decides the kind unless an extra field does: a.png is an image, but with
 * a sticker field it is a sticker.
 */
const file = (name: string, more = {}) => ({
  type: 'file',
  body: JSON.stringify({ fileId: 'f', name, size: 1, ...more }),
})
/**
 * Gives the text back as it is, so that nothing here hangs on a language.
 */
const tr = (text: string) => text

// Cases run in the group g:1 unless they name another chat. Blocking shows only there: in d:lin+me
// the same person makes an ordinary row. "ME" stands for the user "me", so accounts are compared
// without regard to case, and one's own messages are never blocked.
test.each([
  ['a text', {}, 'message'],
  ['a note of something withdrawn', { type: 'revoke' }, undefined],
  ['what was withdrawn', { type: 'revoked' }, 'withdrawn'],
  ['the relay', { type: 'system' }, 'system'],
  ['a blocked person in a group', { isBlocked: true }, 'blocked'],
  ['a blocked person alone', { isBlocked: true, conv: 'd:lin+me' }, 'message'],
  ['an AI of a blocked person', { isBlocked: true, agent: true }, 'message'],
  ['me', { isBlocked: true, sender: 'ME' }, 'message'],
])(
  '%s makes its own row',
  (_, {
    conv = 'g:1',
    isBlocked = false,
    ...changes
  }: Record<string, never> | (object & { conv?: string; isBlocked?: boolean }), kind) =>
    expect(rowKind(message(changes), { conv, isBlocked, me: 'me' })).toBe(kind),
)

// The last two columns are the kind and whether it stands in a bubble. Broken bodies come out as
// framed text. A record whose only item is null is still a record, since its items are read later.
// "MD" in capitals counts as Markdown, and a card loses its bubble only if no other words stand
// beside it.
test.each<[string, Partial<ImMessage>, string, boolean]>([
  ['a text', {}, 'text', true],
  ['an AI’s text', { agent: true }, 'markdown', true],
  ['a bot’s text', { senderBot: true }, 'markdown', true],
  ['a card', { body: '[个人名片] lin' }, 'contact', false],
  ['a card with more words', { body: '[个人名片] lin 你好' }, 'text', true],
  ['a voice message', file('a.wav', { voice: true }), 'voice', false],
  ['a sticker', file('a.png', { sticker: {} }), 'sticker', false],
  ['a picture', file('a.png'), 'image', false],
  ['a video', file('a.mp4'), 'video', false],
  ['a document', file('a.pdf'), 'file', false],
  ['a picture that is gone', { ...file('a.png'), mediaExpired: true }, 'expired', true],
  ['a broken file', { type: 'file', body: '{' }, 'text', true],
  [
    'a place',
    { type: 'location', body: '{"coordinateSystem":"WGS-84","lat":30,"lng":120}' },
    'location',
    false,
  ],
  ['a broken place', { type: 'location', body: '{"lat":900}' }, 'text', true],
  ['code', { type: 'code', body: '{"code":"a"}' }, 'code', false],
  ['Markdown', { type: 'code', body: '{"code":"a","lang":"MD"}' }, 'markdown', true],
  ['a record', { type: 'record', body: '{"record":{"items":[null]}}' }, 'record', false],
  ['a small app alone', { body: '[订餐](pemberlo://miniapp/lunch-at-noon)' }, 'text', false],
  ['a small app with words', { body: '看\n[订餐](pemberlo://miniapp/lunch-at-noon)' }, 'text', true],
  ['a broken record', { type: 'record', body: 'null' }, 'text', true],
  ['a text that passes for a record', { body: '{"record":{"items":[{"sender":"boss"}]}}' }, 'text', true],
])('%s is drawn as what it is', (_, changes, kind, hasFrame) => {
  // The clock stands at 2, just after the message's time of 1, so that only the case with
  // mediaExpired has expired.
  const content = messageContent(message(changes), 2, tr)
  expect([content.kind, isFramed(content)]).toEqual([kind, hasFrame])
})

// There are two signs of a withdrawal: a message of type "revoked" counts by its own seq, here 6,
// and a "revoke" note names its target in the body, here 2, though no row has that seq.
test('what was withdrawn is known, also where the message itself isn’t loaded', () => {
  const rows = [
    message({ seq: 5 }),
    message({ seq: 6, type: 'revoked' }),
    message({ type: 'revoke', body: '2' }),
  ]
  expect([...withdrawnIn(rows)]).toEqual([6, 2])
  // A quote of something withdrawn loses its selected text as well as its excerpt, or the words
  // would still be readable there. A quote of message 5 comes back unchanged.
  const quoted = (seq: number) => ({ seq, sender: 'lin', excerpt: '山顶见', selectedText: '山顶见' })
  expect(withoutWithdrawn(quoted(2), rows)).toEqual({ seq: 2, sender: 'lin', excerpt: '[已撤回]' })
  expect(withoutWithdrawn(quoted(5), rows)).toEqual(quoted(5))
})

test('what is broken in a record costs only itself, and nothing in it outlives the record', () => {
  // null and 5 are no records and drop out. The third item wants to last until 50 and is cut to
  // 20; the fourth keeps its earlier 10, and its body, which is no string, becomes empty.
  const items = [null, 5, { sender: 'lin', body: 'a', mediaExpiresAt: 50 }, { body: 7, mediaExpiresAt: 10 }]
  const read = recordItems({ title: '', items }, { mediaExpiresAt: 20 })
  expect(read.map(({ body, mediaExpiresAt, type }) => [type, body, mediaExpiresAt])).toEqual([
    ['text', 'a', 20],
    ['text', '', 10],
  ])
})

// A link alone in its line cuts the text into three parts, and the escaped bracket in its title is
// resolved. A bare address gives a card without a title; within a sentence it stays text.
test.each([
  ['看\n[订\\[餐](pemberlo://miniapp/lunch-at-noon)\n好', ['看', '订[餐', '好']],
  ['pemberlo://miniapp/lunch-at-noon', [undefined]],
  ['在 pemberlo://miniapp/lunch-at-noon 里', ['在 pemberlo://miniapp/lunch-at-noon 里']],
])('small apps stand alone in their line: %j', (text, parts) =>
  expect(
    textParts(text).map((part) =>
      part.kind === 'text' ? part.text.trim() : part.kind === 'miniApp' && part.share.title,
    ),
  ).toEqual(parts),
)

// The link carries 3000 characters, of which only the title counts. The blank line arises because
// the text part keeps its own line break and the parts are joined with another.
test('a card is as long as its title, not as its link', () => {
  const share = { resultId: 'r', conv: 'g:1', kind: 'text', title: '周报' } as const
  const link = resultShareMarkdown({ ...share, text: '长'.repeat(3000) })
  expect(wordsToFold(`看看\n${link}`)).toBe('看看\n\n周报')
  expect(wordsToFold('看看')).toBe('看看')
})

// Of the three schemes only https gets an href, and the comma after the address stays outside the
// link.
test('only what is a link becomes one', () => {
  const text = '看 https://example.org/a, 或 javascript:alert(1) itms-services://x'
  expect(linkPieces(text).filter(({ href }) => href)).toEqual([
    { text: 'https://example.org/a', href: 'https://example.org/a' },
  ])
  // Cutting must lose nothing: the pieces joined together give the text again.
  expect(
    linkPieces(text)
      .map((piece) => piece.text)
      .join(''),
  ).toBe(text)
})

// Dollar signs alone prove nothing: two prices, an escaped sign and runs of three are no formulas.
// A formula may touch the letters around it, as in the degrees, and a mermaid block counts as a
// diagram.
test.each([
  ['两个价格 $5 和 $8', false],
  ['$x^2$', true],
  [String.raw`\$x$`, false],
  ['25$^\\circ$C', true],
  ['$$\nx\n$$', true],
  ['A 店$$$，B 店$$$', false],
  ['```mermaid\ngraph TD\n```', true],
])('%j holds a formula or a diagram: %s', (text, is) => expect(hasFormulaOrDiagram(text)).toBe(is))

// Comparing the filtered list with an empty one makes a failure show the very texts that were
// mistaken.
test('prices and names of a shell are no formulas', () =>
  expect(everydayTexts.filter(hasFormulaOrDiagram)).toEqual([]))

// A blank draft is replaced, a draft that ends in a line break is continued as it is, and any
// other gets a space in between.
test.each([
  [' ', '山顶见'],
  ['好', '好 山顶见'],
  ['好\n', '好\n山顶见'],
])('%j takes up what was withdrawn: %j', (draft, joined) => expect(joinedDraft(draft, '山顶见')).toBe(joined))

describe('names in a group', () => {
  // lin and li share a nickname on purpose; only their usernames still tell them apart.
  const nicknames: Record<string, string> = { lin: '小林', li: '小林', me: '我' }
  const members = Object.keys(nicknames).map((username) => ({
    username,
    role: 'member' as const,
    joinedAt: 0,
  }))
  const agents = [{ colleagueId: 'c', name: '阿栗', title: '', avatar: '', owner: 'me' }]
  // The order counts too: people as in the roster, each with the nickname before the username,
  // then the AIs. Only the user's own names carry the me mark; the AI that the user owns doesn't.
  test('one that two people share names nobody', () => {
    const contacts = { bots: [], nicknames: new Map(Object.entries(nicknames)), remarks: new Map() }
    expect(mentionTokens({ orgId: '', agents, members }, peopleNames(contacts, []), 'me')).toEqual([
      { t: 'lin' },
      { t: 'li' },
      { t: '我', me: true },
      { t: 'me', me: true },
      { t: '阿栗' },
    ])
  })
})
