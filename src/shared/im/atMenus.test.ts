/*
 * Checks the two "@" menus as plain functions of text and caret: when each opens, which word it
 * looks for, and what text and caret a pick leaves behind. The menu of people works anywhere in
 * the text, that of skills only on a word at the very start.
 */
import { describe, expect, test } from 'vitest'
import { activeMentionQuery, applyMentionCompletion, applySkillMenuPick, skillMenuQuery } from './atMenus.ts'

describe('the menu of people', () => {
  // An empty query means an open menu with nothing typed yet; undefined means closed. Caret 99 is
  // cut to the text's length of 4, so the last "@", at 2, gives "b".
  test.each<[string, string, string, number | undefined, boolean, string | undefined]>([
    ['opens with a typed "@"', 'hi ', 'hi @', undefined, false, ''],
    ['opens with a pasted word', '', 'hi @an', undefined, false, 'an'],
    ['opens in the middle', 'a b', 'a @b', 3, false, ''],
    ['stays closed while an old word grows', 'hi @', 'hi @a', undefined, false, undefined],
    ['follows the caret once open', 'hi @', 'hi @a', undefined, true, 'a'],
    ['stays closed when the caret moves', 'hi @ann', 'hi @ann', 5, false, undefined],
    ['closes after a blank', '', '@a ', undefined, true, undefined],
    ['needs an "@"', '', 'ann', undefined, true, undefined],
    ['needs it before the caret', '', '@a', 0, true, undefined],
    ['takes the last "@"', '', '@a@b', 99, true, 'b'],
  ])('%s', (_, before, text, caret, force, query) =>
    expect(activeMentionQuery(before, text, caret, force)?.query).toBe(query),
  )

  test.each([
    ['hi @an!', 3, 6, 'an', 'hi @Anna !', 9],
    ['hi@an', 2, 5, 'an', 'hi @Anna ', 9],
    ['@', 0, 1, '', '@Anna ', 6],
  ])('a pick completes %j', (text, start, end, query, completed, caret) =>
    expect(applyMentionCompletion(text, { start, end, query }, 'Anna')).toEqual({ text: completed, caret }),
  )

  test('a pick for a word that changed is dropped', () =>
    expect(applyMentionCompletion('@ab', { start: 0, end: 2, query: 'x' }, 'Anna')).toBeUndefined())
})

describe('the menu of skills', () => {
  test.each([
    ['@pd', undefined, undefined, 'pd'],
    ['@pdf x', 2, undefined, 'p'],
    ['@pdf x', 4, undefined, 'pdf'],
    ['@pdf x', 5, undefined, undefined],
    ['@pdf', 0, undefined, undefined],
    ['@pdf', 1, 3, undefined],
    [' @pdf', undefined, undefined, undefined],
  ])('%j at %s looks for %s', (text, caret, caretEnd, query) =>
    expect(skillMenuQuery(text, caret, caretEnd)).toBe(query),
  )

  test.each([
    ['@pd make it', '/pdf make it', 5],
    ['@pd', '/pdf ', 5],
    ['@pd@x', '/pdf @x', 5],
    ['pd', 'pd', 2],
  ])('a pick turns %j into %j', (text, picked, caret) =>
    expect(applySkillMenuPick(text, '/pdf')).toEqual({ text: picked, caret }),
  )
})
