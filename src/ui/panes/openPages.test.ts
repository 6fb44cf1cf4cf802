/*
 * Drives an `OpenPages` of plain strings and compares the open pages, bottom first, after each
 * step. The first tests open and close pages outright. The later ones leave them through a visit,
 * whose questions can hold a page back. Answers may be promises, so those tests let microtasks run
 * before they look.
 */
import { expect, test, vi } from 'vitest'
import { OpenPages } from './OpenPages.ts'

/**
 * The first word of a string identifies its page, so 'office' and 'office inbox' are the same page
 * with different wishes.
 */
const pagesWith = (...open: string[]) => {
  const pages = new OpenPages<string>((page) => page.split(' ')[0]!)
  for (const page of open) pages.open(page)
  return pages
}
const openIn = (pages: OpenPages<string>) => pages.snapshot().open

// The columns are the case, the pages open before, the page to open, where it is opened from, and
// what is open afterwards. Without an origin, or with one that is no longer open, the new page
// replaces all.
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
  // This takes the place of 'office', and 'drive', which lay over it, goes.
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
  const leave = (page: string) => pages.leave(pages.visitOf(page))
  // Each time the question is put, `answer` becomes the resolver of a new promise, so every
  // `leave` needs an answer of its own.
  let answer = (_: boolean) => {}
  const stop = pages.visitOf('letter').ask(() => new Promise((resolve) => (answer = resolve)))
  leave('letter')
  answer(false)
  await Promise.resolve()
  expect(openIn(pages)).toEqual(['mail', 'letter'])
  leave('letter')
  // 'call' now lies on top while the question is still pending, so the yes that follows no longer
  // takes 'letter' away.
  pages.open('call')
  answer(true)
  await Promise.resolve()
  expect(openIn(pages)).toEqual(['mail', 'letter', 'call'])
  pages.close('call')
  leave('letter')
  answer(true)
  await vi.waitFor(() => expect(openIn(pages)).toEqual(['mail']))
  stop()
})

test('Back asks everything in a page, whatever came to it first', () => {
  const pages = pagesWith('letter')
  const visit = pages.visitOf('letter')
  // The no is registered first and the yes last, so the page stays only if the older question
  // counts too.
  visit.ask(() => false)
  const stop = visit.ask(() => true)
  pages.leave(visit)
  stop()
  pages.leave(visit)
  expect(openIn(pages)).toEqual(['letter'])
})

test.each<[string, (pages: OpenPages<string>) => unknown, string[]]>([
  ['another page of the list', (pages) => pages.openFrom(undefined, 'drafts'), ['drafts']],
  ['a page beneath', (pages) => pages.open('mail'), ['mail']],
  ['another place', (pages) => pages.arrange(['office']), ['office']],
])('whatever leads away from something under way asks first: %s', async (_, lead, after) => {
  const pages = pagesWith('mail', 'letter')
  let isSure = false
  // The question reads `isSure` when it is put, so the same one refuses the first attempt and
  // allows the second.
  pages.visitOf('letter').questions.add(async () => isSure)
  lead(pages)
  await Promise.resolve()
  expect(openIn(pages)).toEqual(['mail', 'letter'])
  isSure = true
  lead(pages)
  await vi.waitFor(() => expect(openIn(pages)).toEqual(after))
})

test('what is gone closes without a question, and opened again it is another visit', () => {
  const pages = pagesWith('mail', 'letter')
  const first = pages.visitOf('letter')
  first.ask(() => false)
  pages.keep((page) => page !== 'letter')
  expect(openIn(pages)).toEqual(['mail'])
  pages.open('letter')
  // `first` belongs to the visit that ended, so it can't close the page opened since. The new
  // visit has no question and leaves at once.
  pages.leave(first)
  expect(openIn(pages)).toEqual(['mail', 'letter'])
  pages.leave(pages.visitOf('letter'))
  expect(openIn(pages)).toEqual(['mail'])
})
