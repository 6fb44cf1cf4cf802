import { expect, test } from 'vitest'
import type { CloudDoc, CloudDocOp } from './cloudDoc.ts'
import { docKind } from './docKind.ts'
import { mergedList } from './mergedList.ts'
import type { RichTextNode } from './richText.ts'

/** Tasks as "-water +milk", the plus being a tick. */
const list = (tasks: string): RichTextNode => ({
  type: 'taskList',
  content: tasks.split(' ').flatMap((task) =>
    task
      ? {
          type: 'taskItem',
          attrs: { checked: task.startsWith('+') },
          content: [{ type: 'paragraph', content: [{ type: 'text', text: task.slice(1) }] }],
        }
      : [],
  ),
})

test.each([
  ['ticks of two tasks', '-a -b -c', '+a -b -c', '-a -b +c', '+a -b +c'],
  ['a tick and a correction of one task', '-a -b', '+a -b', '-A -b', '+A -b'],
  ['lines at one place', '-a', '-a -mine', '-a -theirs', '-a -theirs -mine'],
  ['the same line twice', '-a', '-a -b', '-a -b', '-a -b'],
  ['a line that one deletes and the other corrects', '-a -b', '-a', '-a -B', '-a -B'],
  ['different lines deleted', '-a -b -c', '-b -c', '-a -b', '-b'],
  ['one line written over by both', '-a', '-mine', '-theirs', '-mine'],
  ['a list that was empty', '', '-mine', '-theirs', '-theirs -mine'],
])('%s', (_, before, mine, theirs, both) =>
  expect(mergedList(list(before), list(mine), list(theirs))).toEqual(list(both)),
)

const doc = (tasks: string): CloudDoc => ({
  title: '',
  role: 'editor',
  order: ['l'],
  blocks: new Map([['l', { id: 'l', kind: 'taskList', content: list(tasks) }]]),
})
const set = (tasks: string): CloudDocOp => ({
  t: 'block.set',
  block: 'l',
  kind: 'taskList',
  content: list(tasks),
})

test('a list that is sent whole has what somebody else wrote in it meanwhile', () => {
  expect(docKind.remaining(set('-a -mine'), doc('+a'), [doc('-a')])).toEqual(set('+a -mine'))
})

test.each([
  ['not having seen it', '-a -mine', '+a', '+a -mine'],
  ['at the same line', '-mine', '-theirs', undefined],
  ['by deleting it', '-a -mine', '-a', undefined],
  ['by putting it back as it was', '+a', '-a', undefined],
])('what the relay had taken, and somebody has written over %s', (_, mine, now, again) => {
  const op = docKind.lost!(set(mine), doc(now), [doc('-a'), doc(mine)], true)
  expect(op).toEqual(again && set(again))
})

test('what was written over while it was still on its way goes out again with what is there now', () => {
  const known = [doc('-a'), doc('-a -mine'), doc('-theirs -a'), doc('-a -mine')]
  expect(docKind.lost!(set('-a -mine'), doc('-theirs -a'), known, false)).toEqual(set('-theirs -a -mine'))
})
