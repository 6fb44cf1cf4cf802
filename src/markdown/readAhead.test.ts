/*
 * Feeds readAhead the ends of half-written blocks and compares what would be drawn. Marks that
 * have no words yet vanish, open bold and code are closed, and code fences and formulas come back
 * untouched.
 */
import { expect, test } from 'vitest'
import { readAhead } from './readAhead.ts'

// In "a **b*" one pair of stars is open, so the single star at the end is dropped and a full pair
// added: "a **b**". The table head "| a | b" counts two cells and gets "|-|-|" below it.
test.each([
  ['a list whose next bullet has come', '- a\n-', '- a\n'],
  ['a number', '1. a\n2.', '1. a\n'],
  ['a box to tick', '- [', ''],
  ['a line that may become a heading of the one above', 'a\n=', 'a\n'],
  ['the first mark of a fence', '``', ''],
  ['bold words', 'a **b c ', 'a **b c**'],
  ['their first mark', 'a **', 'a '],
  ['half of their end', 'a **b*', 'a **b**'],
  ['finished ones', 'a **b** c', 'a **b** c'],
  ['stars in a number', '138***8000 和 2**10', '138***8000 和 2**10'],
  ['a power', '2**10 个', '2**10 个'],
  ['code with stars in it', 'a `b ** c', 'a `b ** c`'],
  ['code in bold words', '**a `b', '**a `b`**'],
  ['an address', 'a [b](https://exam', 'a [b]()'],
  ['a picture', 'a ![b](https://exam', 'a '],
  ['a line break', 'a<br', 'a'],
  ['the head of a table', '| a | b', '| a | b\n|-|-|'],
  ['the line below it', '| a | b |\n|--', '| a | b |\n|-|-|'],
  ['a row', '| a | b |\n|--|--|\n| c | **d', '| a | b |\n|--|--|\n| c | **d**'],
  ['code stays as it is', '```\n**', '```\n**'],
  ['so does a formula', '$$\na_', '$$\na_'],
])('%s', (_, written, read) => expect(readAhead(written)).toBe(read))
