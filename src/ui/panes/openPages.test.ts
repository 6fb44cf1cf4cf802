import { expect, test, vi } from 'vitest'
import { OpenPages } from './OpenPages.ts'

const pagesWith = (...open: string[]) => {
  const pages = new OpenPages<string>((page) => page.split(' ')[0]!)
  for (const page of open) pages.open(page)
  return pages
}
const openIn = (pages: OpenPages<string>) => pages.snapshot().open

test.each([
  ['from the list', ['account', 'profile'], 'guide', undefined, ['guide']],
  ['over its own page', ['directory'], 'preferences', 'directory', ['directory', 'preferences']],
  ['in place of what lay there', ['directory', 'cache'], 'guide', 'directory', ['directory', 'guide']],
  ['from a page that is gone', ['account'], 'guide', 'directory', ['guide']],
])('a page opens %s', (_, open, page, from, after) => {
  const pages = pagesWith(...open)
  pages.openFrom(from, page)
  expect(openIn(pages)).toEqual(after)
})

test('a page that is open comes to light again, and hears what is wanted of it now', () => {
  const pages = pagesWith('office', 'drive')
  pages.open('office inbox')
  expect(openIn(pages)).toEqual(['office inbox'])
})

test('a page closes with what lies over it', () => {
  const pages = pagesWith('directory', 'account', 'profile')
  pages.close('account')
  expect(openIn(pages)).toEqual(['directory'])
  pages.close('account')
  expect(openIn(pages)).toEqual(['directory'])
})

test('a page that asks first is left with a yes, and only while it is still the one on top', async () => {
  const pages = pagesWith('mail', 'letter')
  let answer = (_: boolean) => {}
  const stop = pages.ask('letter', () => new Promise((resolve) => (answer = resolve)))
  pages.leave('letter')
  answer(false)
  await Promise.resolve()
  expect(openIn(pages)).toEqual(['mail', 'letter'])
  pages.leave('letter')
  pages.open('call')
  answer(true)
  await Promise.resolve()
  expect(openIn(pages)).toEqual(['mail', 'letter', 'call'])
  pages.close('call')
  pages.leave('letter')
  answer(true)
  await vi.waitFor(() => expect(openIn(pages)).toEqual(['mail']))
  pages.openFrom('mail', 'letter')
  pages.openFrom('mail', 'drafts')
  expect(openIn(pages)).toEqual(['mail', 'letter'])
  answer(true)
  await vi.waitFor(() => expect(openIn(pages)).toEqual(['mail', 'drafts']))
  pages.close('drafts')
  stop()
  pages.open('letter')
  pages.leave('letter')
  expect(openIn(pages)).toEqual(['mail'])
})
