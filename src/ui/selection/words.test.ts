/*
 * Checks how a text is cut into segments and how chosen ones are joined again. The fallback is
 * called directly, because segmentWords takes it only where Intl.Segmenter is missing.
 */
import { expect, test } from 'vitest'
import { joinSelectedWords, segmentWords, splitWordsFallback } from './words.ts'

const wordsOf = (text: string) => segmentWords(text).filter(({ isWord }) => isWord)
/**
 * Chooses segments by their text, so a word that occurs twice is selected at both places.
 */
const joined = (text: string, ...wanted: string[]) => {
  const segments = segmentWords(text)
  return joinSelectedWords(
    segments,
    new Set(segments.flatMap(({ text }, at) => (wanted.includes(text) ? [at] : []))),
  )
}

test('a text falls into words and marks', () => {
  expect(wordsOf('我们去 Paris 吧').map(({ text }) => text)).toEqual(['我们', '去', 'Paris', '吧'])
  expect(wordsOf('Hello, world').map(({ text }) => text)).toEqual(['Hello', ',', 'world'])
  expect(segmentWords('')).toEqual([])
})

test.each([
  ['我们去 Paris 吧', ['我们', '去', 'Paris'], '我们去 Paris'],
  ['我们去 Paris 吧', ['我们', 'Paris'], '我们 Paris'],
  ['我们去 Paris 吧', ['我们', '吧'], '我们吧'],
  ['Hello, world', ['Hello', 'world'], 'Hello world'],
  ['Hello, world', ['Hello', ',', 'world'], 'Hello, world'],
  ['one\n\ttwo', ['one', 'two'], 'one\n\ttwo'],
  ['x', [], ''],
])('of %j the words %j make %j', (text, words, result) => {
  expect(joined(text, ...words)).toBe(result)
})

// The fallback keeps a dot, apostrophe or hyphen between word characters, hence 3.14 in one piece.
// Its \w is ASCII only, so "für" falls into three parts, and each Chinese character stands alone.
test('where the browser knows no words, they are told by their characters', () => {
  expect(
    splitWordsFallback("don't pay 3.14€ für 猫猫 e-mail…").map(({ text, isWord }) => (isWord ? text : '_')),
  ).toEqual(["don't", '_', 'pay', '_', '3.14', '€', '_', 'f', 'ü', 'r', '_', '猫', '猫', '_', 'e-mail', '…'])
})
