import { EditorState } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { PicturePlace } from './PicturePlace.ts'
import { WrittenNote } from './WrittenNote.ts'

test.each([
  ['behind its words', 'a\n\nb', 2, 'new\n\na\n\nb', 'new\n\na\n\n![](nb-att://p)\n\nb'],
  ['behind another picture', '![](nb-att://o)', 1, '![](nb-att://o)', '![](nb-att://o)\n\n![](nb-att://p)'],
  ['in an empty text', '', 1, '', '![](nb-att://p)'],
  ['in no sentence of another version', 'a\n\nb', 4, 'acde\n\nbf', 'acde\n\n![](nb-att://p)\n\nbf'],
])('a picture for a text that was closed lands %s', (_, closed, at, now, result) => {
  const place = new PicturePlace(at)
  place.close(new WrittenNote(closed).doc)
  expect(place.insertInto(now, { id: 'p', name: '' })).toBe(result)
})

test.each([
  ['behind the row that was written on', 'a|b\nc', 'ab\n\n\n![](nb-att://p)\n\nc'],
  ['behind such an item', '- a\n- |b\n- c', '- a\n- b\n\n![](nb-att://p)\n\n- c'],
  ['above a list that begins there', 'a\n\n- |b\n- c', 'a\n\n![](nb-att://p)\n\n- b\n- c'],
  ['above a new line', 'a\n\n|b', 'a\n\n![](nb-att://p)\n\nb'],
])('a picture lands %s, though somebody writes elsewhere by then', (_, markdown, result) => {
  const written = new WrittenNote(markdown)
  let state = EditorState.create({ doc: written.doc })
  let at = 0
  state.doc.descendants(({ text = '' }, pos) => {
    if (text.includes('|')) at = pos + text.indexOf('|')
  })
  state = state.apply(state.tr.delete(at, at + 2))
  const place = new PicturePlace(at)
  const typing = state.tr.insertText('b', at)
  place.follow(typing)
  place.close(typing.doc)
  expect(place.insertInto(written.markdownOf(typing.doc), { id: 'p', name: '' })).toBe(result)
})
