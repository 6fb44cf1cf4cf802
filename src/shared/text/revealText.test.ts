/*
 * Checks how a text is taken apart into plain text, named hidden characters and counted empty
 * lines. The pieces are drawn as one string, with angle brackets around what isn't plain, so a row
 * shows their order too.
 */
import { expect, test } from 'vitest'
import { revealText } from './revealText.ts'

const drawn = (text: string) =>
  revealText(text)
    .map((piece) =>
      piece.kind === 'text'
        ? piece.text
        : piece.kind === 'hidden'
          ? `<${piece.code}×${piece.count}>`
          : `<${piece.count} lines>`,
    )
    .join('')

// Runs of empty lines fold from four line breaks on, so three stay text. With 41 breaks the split
// gives 42 parts, and without the two outer ones 40 lines are told.
test.each([
  ['a usual text stays as it is', 'git status\n\n\tls  -la  # 看看', 'git status\n\n\tls  -la  # 看看'],
  ['marks that turn the direction are named', '\u202erm -rf ~\u202c', '<U+202E×1>rm -rf ~<U+202C×1>'],
  ['a run of one character is told once', `a${'\u200b'.repeat(30)}b`, 'a<U+200B×30>b'],
  ['a terminal’s commands are no text', 'ok\u001b[2K\rrm', 'ok<U+001B×1>[2K<U+000D×1>rm'],
  ['line ends of Windows are usual', 'a\r\nb', 'a\nb'],
  ['many empty lines take no room', `git status${'\n'.repeat(41)}rm`, 'git status<40 lines>rm'],
  ['spaces on them make no difference', 'a\n  \n\t\n \nb', 'a<3 lines>b'],
  ['two empty lines are usual', 'a\n\n\nb', 'a\n\n\nb'],
  ['wide spaces indent a paragraph', '\u3000\u3000你好', '\u3000\u3000你好'],
  ['and hide what follows when there are many', `a${'\u00a0'.repeat(400)}b`, 'a<U+00A0×400>b'],
  ['an emoji is one, whatever joins it', '👩‍💻 ❤️ 1️⃣ 👍🏽', '👩‍💻 ❤️ 1️⃣ 👍🏽'],
  ['characters beyond the first plane too', 'a\u{e0041}\u{e0041}b', 'a<U+E0041×2>b'],
])('%s', (_, text, shown) => expect(drawn(text)).toBe(shown))
