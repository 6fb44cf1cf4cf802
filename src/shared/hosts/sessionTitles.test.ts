/*
 * Checks the cleaning and counting of titles, and the course of a rename from the first question
 * to its outcome. The rename tests record which requests are made, because avoiding needless ones
 * is part of the expected behaviour.
 */
import { describe, expect, test } from 'vitest'
import { countGraphemes } from '../text/graphemes.ts'
import { checkSessionTitle, renameSession, sessionTitleLength } from './sessionTitles.ts'

/**
 * Three emoji held together by two joiners: five code points, but one character for a reader.
 */
const family = '👩‍👩‍👧'
/**
 * Ends in a variation selector, which must survive at the end of a title although it is dropped at
 * the start.
 */
const heart = '❤️'

test.each([
  ['  a\t b  ', 'a b'],
  [`\u200b${heart}`, heart],
  [`\ufe0fa\u200b`, 'a'],
  [family.repeat(60), family.repeat(60)],
  [`a${'\u{e0067}\u{e007f}'}`, `a${'\u{e0067}\u{e007f}'}`],
])('%j is the title %j', (input, title) => expect(checkSessionTitle(input)).toEqual({ ok: true, title }))

test.each(['\u200b ', '\u2800', '\u200d', undefined, 5])('%j is no title', (input) =>
  expect(checkSessionTitle(input)).toEqual({ ok: false, reason: 'empty' }),
)

test('a title has 60 characters at most', () => {
  // Each flag is made of two code points, so the reported 61 shows that pairs are counted.
  expect(checkSessionTitle('🇨🇳'.repeat(61))).toEqual({ ok: false, reason: 'too-long', length: 61, max: 60 })
  expect(sessionTitleLength(` ${family} a `)).toBe(3)
})

test('long texts are counted piece by piece without a seam', () => {
  // One letter with 500 combining accents is a single character, long enough to lie across the
  // edge of a piece.
  const odd = `e${'\u0301'.repeat(500)}`
  // 500 pairs of an x and a family make 1000, the accented letter adds 1 and the flags 300.
  expect(countGraphemes(`${`x${family}`.repeat(500)}${odd}${'🇨🇳'.repeat(300)}`)).toBe(1301)
})

describe('renaming', () => {
  const calls: string[] = []
  const rename = (fields: { version?: string; online?: boolean; info?: unknown; reply?: unknown }) => {
    // The list is shared by all cases, so it must be emptied before each rename.
    calls.length = 0
    return renameSession({
      version: fields.version,
      online: fields.online,
      capabilities: async () => {
        calls.push('info')
        return fields.info
      },
      send: async () => {
        calls.push('send')
        // Strings are thrown as they are, since a failure may reach the caller without being an
        // Error object.
        if (fields.reply instanceof Error || typeof fields.reply === 'string') throw fields.reply
        return fields.reply
      },
    })
  }
  const reply = { title: ' a ', revision: 3 }

  test.each([
    [{ online: false, version: '9' }, { kind: 'offline' }, []],
    [{ version: '3.0.5', reply }, { kind: 'renamed', title: ' a ', revision: 3 }, ['send']],
    [{ version: ' 3.0.4 ', info: {} }, { kind: 'old-host', version: '3.0.4' }, ['info']],
    [
      { info: { sessionRename: 1 }, reply: { title: 'a', revision: '3' } },
      { kind: 'renamed', title: 'a' },
      ['info', 'send'],
    ],
    [
      { version: '9', reply: new Error('Error: Unknown method sessions.rename') },
      { kind: 'old-host', version: '9' },
      ['send'],
    ],
    [{ version: '9', reply: 'Unknown method' }, { kind: 'old-host', version: '9' }, ['send']],
    [{ version: '9', reply: { title: '   ' } }, { kind: 'invalid-reply' }, ['send']],
    [{ version: '9' }, { kind: 'invalid-reply' }, ['send']],
  ])('%j', async (fields, outcome, asked) => {
    // Strict, so that an absent `version` or `revision` must be missing as a key.
    expect(await rename(fields)).toStrictEqual(outcome)
    expect(calls).toEqual(asked)
  })

  test('passes other failures on', async () => {
    // The plural is a different message: it must not be mistaken for a method that the computer
    // lacks.
    await expect(rename({ version: '9', reply: new Error('Unknown methods') })).rejects.toThrow(
      'Unknown methods',
    )
  })
})
