/*
 * Follows shares from their making to their display: a payload is cleaned or refused, a share is
 * written as a link and read back, a workbench result becomes a share whose text is cut to fit the
 * link, and a message is split into text and cards. One full sample and its link serve several
 * groups, so a change to the encoding shows in more than one of them.
 */
import { describe, expect, test } from 'vitest'
import { bytesToBase64 } from '../text/base64.ts'
import { resultShareSummary, splitResultShares } from './resultCards.ts'
import {
  parseResultShareLink,
  type ResultShare,
  resultShareMarkdown,
  toResultShare,
  validateResultShare,
} from './resultShare.ts'

/**
 * Fills every field, with characters that need care: the colon in the ID is escaped in the link's
 * path, the parentheses in the title are escaped in Markdown, and the Chinese text has to pass
 * through UTF-8 before Base64.
 */
const share: ResultShare = {
  resultId: 'r:1',
  conv: 'g:42',
  kind: 'file',
  title: '周报 (终稿)',
  text: '第一行\n第二行',
  url: 'https://a.example/x',
  revision: 2,
  createdName: '李雷',
  creatorKind: 'human',
  createdAt: 1_700_000_000_000,
  groupName: '产品组',
  attachment: { fileId: 'f1', name: '周报.pdf', size: 5, thumb: 't1', durationMs: 9 },
}
/**
 * Brackets in a title are escaped, so the first bare `](` is where the link begins.
 */
const linkTo = (share: ResultShare) => /\]\((.*)\)$/.exec(resultShareMarkdown(share))![1]!
const link = linkTo(share)

/** A link as another client might write it. */
const linkWith = (data: unknown, id = 'r1') => {
  // A string is taken as finished JSON, which lets a test send a broken one such as `{`.
  const json = typeof data === 'string' ? data : JSON.stringify(data)
  const base64 = bytesToBase64(new TextEncoder().encode(json))
  return `pemberlo://result/${id}?v=1&data=${base64.replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')}`
}

describe('a share', () => {
  test('is cleaned, what is optional and wrong falls away', () => {
    // The title is cut to 120 code points: `a b` and 117 emoji, each emoji counting once though it
    // takes two UTF-16 units. The `size` of 1.9 is rounded down to 1, while a `revision` of 2.5
    // and a `durationMs` of 0 are dropped.
    const dirty = {
      extra: 1,
      resultId: 'r1',
      conv: 'g:1',
      kind: 'text',
      title: ` a\u0000\n b${'😀'.repeat(120)}`,
      text: ' a\u0007\tb\n',
      url: 'see https://a.example',
      revision: 2.5,
      createdName: '\u2028',
      creatorKind: 'robot',
      createdAt: -1,
      attachment: { name: ' f ', fileId: 'a/b', size: 1.9, durationMs: 0 },
    }
    // Strict equality also fails on a field that is there but undefined, so what falls away must
    // be absent altogether.
    expect(validateResultShare(dirty)).toStrictEqual({
      ok: true,
      value: {
        resultId: 'r1',
        conv: 'g:1',
        kind: 'text',
        title: `a b${'😀'.repeat(117)}`,
        text: 'a\tb',
        attachment: { name: 'f', size: 1 },
      },
    })
  })

  test.each([
    [[], 'Invalid result share payload.'],
    [{ ...share, resultId: 'r/1' }, 'Invalid result ID.'],
    [{ ...share, conv: 'd:1' }, 'Invalid source group.'],
    [{ ...share, conv: 'g:a b' }, 'Invalid source group.'],
    [{ ...share, kind: 'audio' }, 'Invalid result kind.'],
    [{ ...share, title: ' \n' }, 'Missing result title.'],
  ])('is refused: %j', (value, error) => expect(validateResultShare(value)).toEqual({ ok: false, error }))
})

describe('a link', () => {
  test('carries the whole share in a fixed form', () => {
    expect(parseResultShareLink(link)).toStrictEqual(share)
    // Reversed fields must give the very same link: the order in the JSON may not depend on the
    // caller.
    const shuffled = Object.fromEntries(Object.entries(share).reverse()) as unknown as ResultShare
    expect(linkTo(shuffled)).toBe(link)
    expect(link).toMatch(/^pemberlo:\/\/result\/r%3A1\?v=1&data=[\w-]+$/)
  })

  test('names the result in its path', () =>
    expect(parseResultShareLink(linkWith({ ...share, resultId: 'other' }, 'r2'))?.resultId).toBe('r2'))

  // Under "too much", the long `extra` would fall away in validation, so only the check of the
  // link's length can refuse it. Under "broken base64", five characters are one more than a group
  // of four, which no whole number of bytes gives.
  test.each([
    ['another version', link.replace('v=1', 'v=2')],
    ['more parameters', `${link}&x=1`],
    ['a broken escape', link.replace('%3A', '%zz')],
    ['broken base64', `${link.slice(0, link.indexOf('data=') + 5)}abcde`],
    ['no JSON', linkWith('{')],
    ['a list', linkWith([])],
    ['an invalid share', linkWith({ ...share, conv: 'd:1' })],
    ['too much', linkWith({ ...share, extra: 'x'.repeat(16_000) })],
    ['nothing', undefined],
  ])('with %s is just text', (_, text) => expect(parseResultShareLink(text)).toBeUndefined())

  test('invalid UTF-8 is no share', () =>
    expect(parseResultShareLink('pemberlo://result/r1?v=1&data=_w')).toBeUndefined())

  test('is never written for an invalid or oversized share', () => {
    expect(() => resultShareMarkdown({ ...share, conv: 'd:1' })).toThrow('Invalid source group.')
    // Here each field passes by itself; only the finished link is over the limit.
    const url = `https://a.example/${'x'.repeat(16_000)}`
    expect(() => resultShareMarkdown({ ...share, url })).toThrow('Result share URI exceeds size limit.')
  })
})

describe('a workbench result', () => {
  const result = { id: 'r1', conv: 'g:1', kind: 'text', createdBy: 'li' } as const

  test('takes its title from what it has', () => {
    // An empty title counts as none, and without an attachment the URL is next in line.
    expect(toResultShare({ ...result, title: '', url: 'https://a.example' }).title).toBe('https://a.example')
    expect(toResultShare({ ...result, attachment: { name: 'a.pdf' }, text: 't' }).title).toBe('a.pdf')
    expect(toResultShare(result)).toStrictEqual({
      resultId: 'r1',
      conv: 'g:1',
      kind: 'text',
      title: '工作台成果',
    })
  })

  test('says who made it', () => {
    expect(toResultShare({ ...result, createdBy: 'agent:x', createdName: '小蓝' })).toMatchObject({
      creatorKind: 'ai',
      createdName: '小蓝',
    })
    const made = toResultShare({ ...result, createdName: 'li' }, { creatorKind: 'bot', groupName: ' 组 ' })
    expect(made).toMatchObject({ creatorKind: 'bot', groupName: '组' })
    expect(made).not.toHaveProperty('createdName')
  })

  // Each sample has 6000 code points, just what a text may have, so it is the link that forces the
  // cut: 6000 Chinese characters are 18,000 bytes, or 24,000 characters of Base64.
  test.each([
    ['Chinese', '字'.repeat(6000)],
    ['emoji', '😀'.repeat(6000)],
    ['rare ideographs and words', '𠮷a'.repeat(3000)],
  ])('has its text cut until the link fits: %s', (_, text) => {
    const cut = toResultShare({ ...result, text })
    expect(linkTo(cut).length).toBeLessThanOrEqual(16_000)
    expect(cut.text).toMatch(/…$/)
    expect(cut.text!.length).toBeGreaterThan(1000)
  })

  test('says where it was cut', () => {
    // Digits take one byte each, so the link fits and only the limits of text and title cut here:
    // 6000 digits stay whole, 6002 become 5999 and an ellipsis.
    const sum = '1'.repeat(6000)
    const [whole, cut] = [sum, `${sum}00`].map((text) => toResultShare({ ...result, title: text, text }))
    expect([whole!.text, cut!.text]).toEqual([sum, `${sum.slice(1)}…`])
    expect(cut!.title).toBe(`${'1'.repeat(119)}…`)
  })

  test('keeps 80 characters when its link is too long by itself', () => {
    // The URL alone is over the limit, so no cut of the text can make the link fit, and the
    // cutting has to end at its floor.
    const cut = toResultShare({
      ...result,
      text: '字'.repeat(6000),
      url: `https://a.example/${'x'.repeat(16_000)}`,
    })
    expect(cut.text).toBe(`${'字'.repeat(80)}…`)
  })
})

describe('a message', () => {
  const card = { type: 'result', share }
  const text = (part: string) => ({ type: 'text', text: part })

  // In the Markdown row the label is changed from `x` to `y` after writing, yet the card still
  // says `x]`. In the fenced row `~~~` doesn't close a fence of backticks, but four backticks
  // close one of three. A backtick later in the opening line is allowed after `~~~` and makes a
  // line of backticks no fence.
  test.each([
    ['plain text', 'a\nb', [text('a\nb')]],
    ['empty', '', [text('')]],
    ['a link in its line', `a\n${link}\nb`, [text('a\n'), card, text('b')]],
    [
      'a Markdown link',
      `  ${resultShareMarkdown({ ...share, title: 'x]' }).replace('x', 'y')}`,
      [{ type: 'result', share: { ...share, title: 'x]' } }],
    ],
    ['words in the same line', `see ${link}`, [text(`see ${link}`)]],
    ['indented code', `    ${link}`, [text(`    ${link}`)]],
    [
      'fenced code',
      `\`\`\`js\n${link}\n~~~\n\`\`\`\`\n${link}`,
      [text(`\`\`\`js\n${link}\n~~~\n\`\`\`\`\n`), card],
    ],
    ['an open fence', `~~~ a\`b\n${link}`, [text(`~~~ a\`b\n${link}`)]],
    ['no fence at all', `\`\`\` a\`b\n${link}`, [text('``` a`b\n'), card]],
  ])('with %s', (_, message, parts) => expect(splitResultShares(message)).toEqual(parts))

  test('shows eight cards at most', () => {
    // The ninth link stays in the message as text.
    const parts = splitResultShares(`${link}\n`.repeat(9))
    expect(parts.map(({ type }) => type)).toEqual([...Array(8).fill('result'), 'text'])
  })

  test('is named in lists', () => {
    expect(resultShareSummary(share, false)).toBe('[成果] 周报 (终稿)')
  })
})
