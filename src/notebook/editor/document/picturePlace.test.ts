import { expect, test } from 'vitest'
import { PicturePlace } from './PicturePlace.ts'
import { WrittenNote } from './WrittenNote.ts'

test.each([
  ['behind its words', 'a\n\nb', 2, 'new\n\na\n\nb', 'new\n\na\n\n![](nb-att://p)\n\nb'],
  ['behind another picture', '![](nb-att://o)', 1, '![](nb-att://o)', '![](nb-att://o)\n\n![](nb-att://p)'],
  ['in an empty text', '', 1, '', '![](nb-att://p)'],
])('a picture for a text that was closed lands %s', (_, closed, at, now, result) => {
  const place = new PicturePlace(at)
  place.close(new WrittenNote(closed).doc)
  expect(place.insertInto(now, { id: 'p', name: '' })).toBe(result)
})
