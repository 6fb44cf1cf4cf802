/*
 * Checks the words below a colleague's name: the title alone for a name that isn't shared,
 * otherwise title and computer with the telling part first.
 */
import { expect, test } from 'vitest'
import { colleagueNotes } from './colleagueNotes.ts'

const mia = { name: 'Mia', title: '文案', home: 'Mac' }

test.each([
  ['one who has a name to themselves', { ...mia, name: 'Leo' }, '文案'],
  ['one of two who do the same, by where they are', { ...mia, home: 'PC' }, 'PC · 文案'],
  ['one of two who do different things, by that', { ...mia, title: '测试' }, '测试 · Mac'],
])('the beginning of the words tells %s', (_, other, words) => {
  expect(colleagueNotes([mia, other], ({ home }) => home)(other)).toBe(words)
})
