/*
 * Pins how marked lines in a transcript are recognised: call markers, lines that present a media
 * file, and the note in front of dictated text. Much of it consists of near misses that have to
 * stay ordinary text, since a wrong match would take words out of a message.
 */
import { describe, expect, test } from 'vitest'
import { mediaKindOf, mediaLines, stripMediaLines } from './attachments/mediaLines.ts'
import { callMarkerKind, stripCallToolMarker } from './callMarkers.ts'
import {
  cutAtTranscriptionNote,
  formatTranscribedText,
  hasTranscriptionNote,
  stripTranscriptionNote,
} from './transcriptionNotes.ts'

// Only the tool marker is cut off. The other two texts keep their words and merely lose the space
// in front.
test.each([
  [' 📞[通话]  查天气', 'tool', '查天气'],
  ['📞 通话记录 3 分钟', 'record', '📞 通话记录 3 分钟'],
  [' 📞 通话', undefined, '📞 通话'],
])('the call marker of %j', (text, kind, rest) => {
  expect(callMarkerKind(text)).toBe(kind)
  expect(stripCallToolMarker(text)).toBe(rest)
})

// The case of an extension doesn't matter, and one that is also the name of an inherited object
// property still counts as a plain file.
test.each([
  ['/a.b/c', 'file'],
  ['/a/c.HEIC', 'image'],
  ['C:\\x\\a.amr', 'voice'],
  ['a.m4v', 'video'],
  ['a.constructor', 'file'],
])('%s is a %s', (path, kind) => expect(mediaKindOf(path)).toBe(kind))

describe('files that a reply presents', () => {
  const mediaIn = (text: string, caseInsensitive = false) =>
    mediaLines(text, caseInsensitive).flatMap(({ media }) => media ?? [])

  test('split the text, which stays whole', () => {
    const text = 'look\nMEDIA: "/a b.png"\r\n\n  MEDIA:/c.txt\nend'
    const parts = mediaLines(text)
    expect(parts).toEqual([
      { text: 'look\n' },
      { text: 'MEDIA: "/a b.png"\r\n', media: { path: '/a b.png', kind: 'image' } },
      { text: '\n' },
      { text: '  MEDIA:/c.txt\n', media: { path: '/c.txt', kind: 'file' } },
      { text: 'end' },
    ])
    expect(parts.map((part) => part.text).join('')).toBe(text)
  })

  // Bold and underlined lines accept small letters and a size in either kind of brackets, while
  // '(1)' inside a file name stays in the path.
  test.each([
    ['**media: /a.png** (1.5 MB)', { path: '/a.png', kind: 'image', formatted: true, sizeLabel: '1.5 MB' }],
    [
      '__MEDIA:/a (1).mp3__（12KiB）',
      { path: '/a (1).mp3', kind: 'voice', formatted: true, sizeLabel: '12KiB' },
    ],
    ['**MEDIA: /a.png**', { path: '/a.png', kind: 'image', formatted: true }],
    ['MEDIA:https://a.example/b.png', { path: 'https://a.example/b.png', kind: 'image' }],
  ])('%j', (line, media) => expect(mediaIn(line)).toEqual([media]))

  // Among the near misses are web addresses in bold, unequal marks, an indent of four spaces and
  // code blocks. In the last text neither '~~~' nor '~~~~ x' closes the block: the first is too
  // short, the second has words after it.
  test.each([
    '**MEDIA:https://a.example/b.png**',
    '**MEDIA: `/a.png`**',
    '**MEDIA: [a](/a.png)**',
    '**MEDIA: //a.png**',
    '**MEDIA: /a**b**',
    '**MEDIA:/a.png__',
    '**MEDIA:/a.png** (large)',
    '    MEDIA:/a.png',
    'see MEDIA:/a.png',
    'MEDIA: ""',
    'MEDIA:',
    'media:/a.png',
    '```\nMEDIA:/a.png\n```',
    '~~~~ sh\n~~~\nMEDIA:/a.png\n~~~~ x\nMEDIA:/b.png',
  ])('none in %j', (text) => {
    expect(mediaIn(text)).toEqual([])
    expect(mediaLines(text)).toEqual([{ text }])
  })

  test('may be written in small letters, and follow a closed code block or one that is none', () => {
    expect(mediaIn('media:/a.png', true)).toHaveLength(1)
    expect(mediaIn('```\n```\nMEDIA:/a.png')).toHaveLength(1)
    // A backtick after the opening fence means that no code block starts here.
    expect(mediaIn('``` a` b\nMEDIA:/a.png')).toHaveLength(1)
    expect(mediaIn('- ```\n  a\n  ```\n\nMEDIA:/a.png')).toHaveLength(1)
    // The block ends together with the quote around it, although no closing fence follows.
    expect(mediaIn('> ```\n> a\n\nMEDIA:/a.png')).toHaveLength(1)
  })

  // Previews are more lenient than replies: small letters, an unclosed quotation mark and lines
  // inside a code block count too. A marker without a path stays.
  test('are left out of previews', () =>
    expect(stripMediaLines('a\n\n media: "/a.png\r\n\n\n```\nMEDIA:/b\n```\nMEDIA:')).toEqual({
      text: 'a\n\n```\n```\nMEDIA:',
      media: [
        { path: '/a.png', kind: 'image' },
        { path: '/b', kind: 'file' },
      ],
    }))
})

describe('dictated text', () => {
  const note =
    '[Voice transcript — 可能含口误或识别误差,请结合上下文自行校准理解;有歧义先按最合理的解读执行,实在无法确定再问]'
  const english = () => 'Voice transcript'

  test('follows a note and the typed words', () => {
    expect(formatTranscribedText(' ', ' 你好 ', english)).toBe(`${note}\n你好`)
    expect(formatTranscribedText('hi ', '你好', english)).toBe(`hi\n\n${note}\n你好`)
  })

  test.each([
    [`hi\n\n---\n\n${note}\n你好`, 'hi', 'hi\n\n---\n\n你好'],
    [`${note}\n你好`, '', '你好'],
    [`x ${note}`, `x ${note}`, `x ${note}`],
  ])('%j', (text, typed, all) => {
    expect(cutAtTranscriptionNote(text)).toBe(typed)
    expect(stripTranscriptionNote(text)).toBe(all)
    // The check has to agree with the stripping: a note is present exactly when taking it out
    // changes the text.
    expect(hasTranscriptionNote(text)).toBe(all !== text)
  })
})
