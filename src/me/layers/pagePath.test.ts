/*
 * Checks the two pure path functions: opening cuts the path right after the page the tap came
 * from, closing cuts it right before the closed page.
 */
import { expect, test } from 'vitest'
import { closePage, openPage } from './pagePath.ts'

test.each([
  ['from the list', ['account', 'profile'], 'guide', undefined, ['guide']],
  ['over its own page', ['directory'], 'preferences', 'directory', ['directory', 'preferences']],
  ['in place of what lay there', ['directory', 'cache'], 'guide', 'directory', ['directory', 'guide']],
  ['from a page that is gone', ['account'], 'guide', 'directory', ['guide']],
])('a page opens %s', (_, path, page, from, after) => expect(openPage(path, page, from)).toEqual(after))

test('a page closes with what lies over it', () => {
  expect(closePage(['directory', 'account', 'profile'], 'account')).toEqual(['directory'])
  // The page isn't in the path, so the path comes back as it was; `slice(0, -1)` would have
  // dropped 'directory'.
  expect(closePage(['directory'], 'account')).toEqual(['directory'])
})
