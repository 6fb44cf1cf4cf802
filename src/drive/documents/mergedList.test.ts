/*
 * Builds small task lists from a shorthand and compares whole trees, so ticks, order and nesting
 * all count. The first table calls mergedList directly with a common start and two editions of it.
 * The other tests go through docKind: remaining gives what is still to be sent once the document
 * has changed meanwhile, and lost gives what has to be sent again after somebody wrote over it, or
 * undefined if nothing has to.
 */
import { expect, test } from 'vitest'
import type { CloudDoc, CloudDocOp } from './cloudDoc.ts'
import { docKind } from './docKind.ts'
import { mergedList } from './mergedList.ts'
import type { RichTextNode } from './richText.ts'

/** Tasks as "-water +fruit/apples/pears", the plus being a tick, and the pears a task within the fruit. */
const list = (tasks: string): RichTextNode => ({
  type: 'taskList',
  content: tasks.split(' ').flatMap((task) => {
    // The sign is cut off and the slashes split the rest: "+fruit/apples/pears" gives the text
    // "fruit" and an inner list made from "-apples -pears", so what lies within is never ticked.
    const [text, ...within] = task.slice(1).split('/')
    const line = { type: 'paragraph', content: [{ type: 'text', text }] }
    const lists = within.length > 0 ? [list(within.map((inner) => `-${inner}`).join(' '))] : []
    // Splitting an empty string still gives one empty task; dropping it makes list('') a list
    // without items.
    return task
      ? { type: 'taskItem', attrs: { checked: task.startsWith('+') }, content: [line, ...lists] }
      : []
  }),
})

// The columns are start, mine, theirs and result. Mine goes in as the first edition, so its words
// win where both wrote over one line. Lines added at one place stand behind theirs, unless mine
// already holds all of theirs: then its order stays, as in "-more -mine -a".
test.each([
  ['ticks of two tasks', '-a -b -c', '+a -b -c', '-a -b +c', '+a -b +c'],
  ['a tick and a correction of one task', '-a -b', '+a -b', '-A -b', '+A -b'],
  ['a line before a task that was ticked, and a correction of that task', '-a', '-new +a', '-A', '-new +A'],
  ['a correction of a task, and one more within it', '-a/b', '-A/b', '-new -a/b/c', '-new -A/b/c'],
  ['a line before a task that was corrected, and a tick of that task', '-a', '-new -a1', '+a', '-new +a1'],
  ['lines at one place', '-a', '-a -mine', '-a -theirs', '-a -theirs -mine'],
  ['the same line twice', '-a', '-a -b', '-a -b', '-a -b'],
  ['the same line in two places', '-a', '-b -a', '-a -b', '-b -a -b'],
  ['a line that one has seen and written before', '-a', '-more -mine -a', '-mine -a', '-more -mine -a'],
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
const set = (tasks: string, from: string): CloudDocOp => ({
  t: 'block.set',
  block: 'l',
  kind: 'taskList',
  content: list(tasks),
  from: list(from),
})

test('a list that is sent whole has what somebody else wrote in it meanwhile', () => {
  // The tick came from somebody else, so it has to be in `from` as well as in the content;
  // otherwise it would look like a change by this writer.
  const op = docKind.remaining(set('-a -mine', '-a'), doc('+a'), doc('-a -mine'), false)
  expect(op).toEqual(set('+a -mine', '+a'))
})

test.each([
  ['not having seen it', '-a -mine', '+a', '+a -mine'],
  ['at the same line', '-mine', '-theirs', undefined],
  ['by deleting it', '-a -mine', '-a', undefined],
  ['by putting it back as it was', '+a', '-a', undefined],
])('what the relay had taken, and somebody has written over %s', (_, mine, now, again) => {
  // An undefined `again` passes through the && below and stands for nothing to send.
  const op = docKind.lost!(set(mine, '-a'), doc(now), [], { hadTime: true, cameBack: false })
  expect(op).toEqual(again && set(again, now))
})

test('who had the time to see a line and deletes it with another one means to', () => {
  const op = set('-a -b -mine', '-a -b')
  expect(docKind.lost!(op, doc('-b'), [], { hadTime: true, cameBack: false })).toBeUndefined()
})

const atOnce = { hadTime: false, cameBack: false }

test('a line that somebody has written over unseen comes back, though its writer has added another before it', () => {
  // "more" belongs to this later change, so the answer for the earlier one brings back "mine"
  // alone.
  const later = [set('-more -mine -a', '-mine -a')]
  expect(docKind.lost!(set('-mine -a', '-a'), doc('-a -theirs'), later, atOnce)).toEqual(
    set('-mine -a -theirs', '-a -theirs'),
  )
})

test('two who add much the same to a list at once have both lines there', () => {
  expect(docKind.lost!(set('-a -pear', '-a'), doc('-a -peas'), [], atOnce)).toEqual(
    set('-a -pear -peas', '-a -peas'),
  )
})

test('a fresh line that somebody has ticked and moved stands there once', () => {
  const op = set('-a -b -mine', '-a -b')
  // As whole items "-mine" and "+mine" differ, so comparing those would put the line there twice.
  expect(docKind.lost!(op, doc('+mine -a -b -much -more'), [], atOnce)).toBeUndefined()
})

test('a line that its writer has deleted again doesn’t come back', () => {
  const later = [set('-a', '-a -mine')]
  expect(docKind.lost!(set('-a -mine', '-a'), doc('+a'), later, atOnce)).toBeUndefined()
})

test('a line that somebody takes away once more after it has come back stays away', () => {
  const op = set('-a -mine', '-a')
  // The list is back at "-a", the very start of the op, so what has to be sent again equals the op
  // itself.
  expect(docKind.lost!(op, doc('-a'), [], atOnce)).toEqual(op)
  expect(docKind.lost!(op, doc('-a'), [], { ...atOnce, cameBack: true })).toBeUndefined()
})
