/*
 * Tests what a link tells of the place it leads to. The tables check the pure functions for
 * headings and for claims in a link's text; the other tests draw `InlineLink` and `ReferenceList`
 * and read what the user would see. Throughout, the host must come from the parsed address and not
 * from the words.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { InlineLink } from './InlineLink.tsx'
import { linkClaim } from './linkClaim.ts'
import { countedHeading, ReferenceList } from './ReferenceList.tsx'

// A Chinese heading is replaced as a whole, while others lose their colon and follow the count:
// "Reference link:" gains an s for 3, "References:" loses its own for 1.
test.each([
  ['参考链接：', 2, '2 个参考链接'],
  ['Reference link', 1, '1 Reference link'],
  ['Reference link:', 3, '3 Reference links'],
  ['References:', 2, '2 References'],
  ['Sources', 3, '3 Sources'],
  ['References:', 1, '1 Reference'],
])('the heading "%s" of %d links reads "%s"', (heading, count, text) =>
  expect(countedHeading(heading, count)).toBe(text),
)

test.each([
  ['https://bank.example', 'address'],
  ['https://evil.example/a', 'address'],
  ['\u200bhttps://bank.example', 'address'],
  ['ht\u00adtps://bank.example', 'address'],
  ['www.bank.example', 'address'],
  ['go to https://bank.example now', 'address'],
  ['见 https://evil.example/a，谢谢', undefined],
  ['bank.example', 'name'],
  ['BANK.example/login', 'name'],
  ['www.evil.example', 'address'],
  ['evil.example', undefined],
  ['Pay at bank.example.', 'name'],
  ['Node.js', undefined],
  ['the docs', undefined],
])('the link "%s" to evil.example says: %s', (text, claim) =>
  expect(linkClaim(text, 'evil.example')).toBe(claim),
)

test('a written-out address shows its host, a named link its name', async () => {
  const href = 'https://docs.example.org/guide'
  const screen = await render(<InlineLink href={href}>{href}</InlineLink>)
  const link = screen.getByRole('link')
  await expect.element(link).toHaveTextContent(/^docs\.example\.org$/)
  await expect.element(link).toHaveAttribute('rel', 'noopener noreferrer')
  await screen.rerender(<InlineLink href={href}>Guide</InlineLink>)
  await expect.element(link).toHaveTextContent('Guide')
  await screen.rerender(<InlineLink>Guide</InlineLink>)
  await expect.element(link).not.toBeInTheDocument()
})

test.each([
  ['a name before the host', 'https://www.bank.example%2Flogin@evil.example/a', 'evil.example /a'],
  ['letters of another alphabet', 'https://www.аррӏe.com/id', 'www.xn--e-7sb2ca92e.com /id'],
])('a reference shows the host as it is: %s', async (_, url, shown) => {
  const copying = { copy: vi.fn(), copyLabel: '复制链接', copiedLabel: '已复制' }
  const screen = await render(<ReferenceList links={[url]} heading="参考链接：" {...copying} />)
  // The rows are drawn only once the list is unfolded, so there is no link to find before this
  // click.
  await screen.getByText('1 个参考链接').click()
  await expect.element(screen.getByRole('link')).toHaveTextContent(shown)
})

test('a link says that it was copied only when it was', async () => {
  const copy = vi.fn().mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  const url = 'https://example.org/a?b=1'
  const screen = await render(
    <ReferenceList links={[url]} copy={copy} copyLabel="复制链接" copiedLabel="已复制" />,
  )
  await expect.element(screen.getByRole('link')).toHaveTextContent('example.org /a?b=1')
  const button = screen.getByRole('button', { name: '复制链接' })
  const element = button.element()
  const labels: (string | null)[] = []
  // `title` and `aria-label` change in the same drawing and reach the observer in one call, so
  // each change of the label adds one entry.
  new MutationObserver(() => labels.push(element.ariaLabel)).observe(element, { attributes: true })
  await button.click()
  await expect.poll(() => copy.mock.calls.length).toBe(1)
  // Leaves a frame in which a wrong confirmation would have been drawn.
  await new Promise(requestAnimationFrame)
  expect(labels).toEqual([])
  await button.click()
  await expect.poll(() => labels).toEqual(['已复制', '复制链接'])
  expect(copy).toHaveBeenLastCalledWith(url)
})
