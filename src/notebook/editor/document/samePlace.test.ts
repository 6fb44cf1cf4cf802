import { expect, test } from 'vitest'
import { samePlace } from './samePlace.ts'
import { WrittenNote } from './WrittenNote.ts'

test.each([
  ['words before it', 'a\n\nb|c', 'new\n\na\n\nb|c'],
  ['words behind it', 'a\n\nb|c', 'a\n\nb|c!\n\nnew'],
  ['words on both sides', 'a\n\nb|c\n\na', 'new\n\na\n\nb|c\n\nd\n\na'],
  ['a letter like its neighbours', 'aa|a b', 'aa|aa b'],
  ['other words in place of its own', 'a bcd|e f', 'a x| f'],
  ['nothing', 'a|b', 'a|b'],
])('a place stays where it is after %s', (_, before, after) => {
  const at = (text: string) => {
    const { doc } = new WrittenNote(text)
    let place = 0
    doc.descendants((node, pos) => {
      if (node.text?.includes('|')) place = pos + node.text.indexOf('|')
    })
    return { doc: new WrittenNote(text.replace('|', '')).doc, place }
  }
  const [old, now] = [at(before), at(after)]
  expect(samePlace(old.doc, now.doc, old.place)).toBe(now.place)
})
