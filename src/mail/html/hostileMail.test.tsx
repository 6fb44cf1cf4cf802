/*
 * Puts each sample letter that has HTML through cleaning and into a real sandboxed frame, then
 * looks for what got through. It checks the time taken, the elements left in the page, what clicks
 * on links do, what was fetched, and the title of the page around the frame.
 */
import { expect, test } from 'vitest'
import { pageWorkTime } from '#ui/testPageWork.ts'
import { hostileLetters } from '../../../sandbox/services/mail/post/hostileLetters.ts'
import { injectLoadedImages, prepareMailHtml } from './prepareMailHtml.ts'

const letters = hostileLetters({ name: '', address: 'ann@163.com' }, () => 0).flatMap(
  ({ subject, content }) => {
    const { html } = content()
    return html === undefined ? [] : [{ subject, html }]
  },
)

test.each(letters)('“$subject” neither runs, loads nor leaves its frame', async ({ html }) => {
  const { title } = document
  const begun = await pageWorkTime()
  const { html: prepared, remoteUrls } = prepareMailHtml(html)
  const frame = document.createElement('iframe')
  // Same origin lets the test read into the frame; scripts, popups and moves of the top page stay
  // forbidden.
  frame.setAttribute('sandbox', 'allow-same-origin')
  frame.srcdoc = injectLoadedImages(prepared, remoteUrls, new Map())
  // Listens before the frame is attached, since attaching it starts the load.
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }))
  document.body.append(frame)
  await loaded
  const page = frame.contentDocument!
  const isShown = page.body.getBoundingClientRect().height > 0
  expect((await pageWorkTime()) - begun).toBeLessThan(5000)
  expect(isShown).toBe(true)
  expect(page.querySelector('script, iframe, form, input, svg, link, base, [srcset]')).toBeNull()
  for (const link of page.querySelectorAll('a')) link.click()
  await new Promise((resolve) => setTimeout(resolve, 300))
  // A frame that had followed a link would hold another document by now.
  expect(frame.contentDocument).toBe(page)
  expect(frame.contentWindow!.performance.getEntriesByType('resource')).toEqual([])
  expect(document.title).toBe(title)
  frame.remove()
})
