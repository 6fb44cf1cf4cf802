/*
 * Draws MailBodyFrame in a real browser, since what counts here is layout: where links lie, what
 * covers them and what a tap reaches. The letter is in an iframe, while its links are anchors in
 * the page around it, so queries on document see those anchors and frame().contentDocument sees
 * the letter. isTaken carries the tables of cases: it taps a link and tells whether it opened
 * without a question about its host.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { pageWorkTime } from '#ui/testPageWork.ts'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'

// Must run before MailBodyFrame is loaded. A static import would be hoisted above this call, hence
// the awaited one below.
playPhone('android', '')
const { MailBodyFrame } = await import('./MailBodyFrame.tsx')

/**
 * Nothing is said here of remote pictures, so the count of 2 that a test below expects has to come
 * from the HTML itself.
 */
const bodyOf = (html: string) => ({ html, remoteUrls: [], blockedRemote: 0, phoneImages: false })

/** Taps the last link; answers whether it is opened at its word. */
async function isTaken(html: string) {
  // Returns null in place of a new window, and mockClear forgets the calls of earlier cases.
  const open = vi.spyOn(window, 'open').mockClear().mockReturnValue(null)
  await render(<MailBodyFrame body={bodyOf(html)} />)
  // A link may be drawn as several anchors, one for each piece; one of them is enough.
  const link = page.getByRole('link').last()
  await expect.element(link).toBeVisible()
  // Keeps a link that is taken at its word from leading the browser away from the test page. It
  // goes after one click.
  window.addEventListener('click', (event) => event.preventDefault(), { once: true })
  await link.click()
  const question = page.getByRole('alertdialog', { name: '打开链接' })
  // query doesn't wait: no dialog right after the click counts as taken at its word.
  if (!question.query()) return true
  await expect.element(question).toHaveTextContent('evil.example')
  // Nothing may open before the question is answered.
  expect(open).not.toHaveBeenCalled()
  await question.getByRole('button', { name: '打开' }).click()
  expect(open).toHaveBeenCalledWith('https://evil.example/a', '_blank', 'noopener')
  return false
}

const frame = () => document.querySelector('iframe')!
/** Where the letter scrolls. */
const place = () => frame().parentElement!.parentElement!

test('a link opens beside the letter, where it is seen and nowhere else', async () => {
  await render(
    <MailBodyFrame
      body={bodyOf(`<div style="max-height:0;overflow:hidden"><a href="https://b.cn/hidden">Hidden</a></div>
        <p style="height:700px"><a href="/account">Own</a> <a href="itms-services://x">Install</a></p>
        <a id="far" href="https://b.cn/far" style="display:inline-block;padding:20px">Far away</a>
        <pre style="white-space:pre">${'wide '.repeat(99)}</pre>`)}
    />,
  )
  const link = page.getByRole('link', { name: 'Far away' })
  await expect.element(link).toHaveAttribute('href', 'https://b.cn/far')
  // Of four links one is left: the hidden one can't be reached by a tap, and "/account" and
  // "itms-services:" are no addresses that may be opened outside the app.
  expect(document.querySelectorAll('a').length).toBe(1)
  // The frame is as tall as its letter, so scrolling moves the frame as a whole, and the anchor
  // must move with it.
  place().scrollTop = 400
  const shown = frame().contentDocument!.getElementById('far')!.getBoundingClientRect()
  const { top, left } = frame().getBoundingClientRect()
  const box = link.element().getBoundingClientRect()
  // The box in the letter is measured from the frame's corner, the anchor from the window's, so
  // the frame's own position is taken off first.
  expect([box.top - top, box.left - left, box.height]).toEqual([shown.top, shown.left, shown.height])
  // The unbroken line of 99 words makes the frame wider than its place, which then scrolls
  // sideways.
  expect(place().scrollWidth).toBeGreaterThan(place().clientWidth)
})

test('a link that names another place tells where it leads', async () => {
  const href = 'https://evil.example/a'
  // The first link does what it can to hide an added host: a font size of 0, and a box of 100 by
  // 20 pixels that cuts off what runs over. The other two name their own host or none, and stay as
  // they are.
  await render(
    <MailBodyFrame
      body={bodyOf(`<p style="width:100px;height:20px;overflow:hidden;white-space:nowrap"><a style="font-size:0" href="${href}"><b style="font-size:16px">https://www.bank.example/login</b></a></p>
        <p><a href="${href}">${href}</a></p><p><a href="${href}">Read on</a></p>`)}
    />,
  )
  // A set, because a link in several pieces gives several anchors with the same words.
  const words = () => new Set([...document.querySelectorAll('a')].map((link) => link.textContent))
  await expect
    .poll(words)
    .toEqual(new Set(['https://www.bank.example/login (evil.example)', href, 'Read on']))
  const letter = frame().contentDocument!
  const host = letter.querySelector('bdi')!
  const { height, left, top } = host.getBoundingClientRect()
  // elementFromPoint gives the topmost element at a point, so this fails if the host is cut off or
  // covered, even though it is in the document.
  expect(letter.elementFromPoint(left + 3, top + height / 2)).toBe(host)
})

test.each([
  ['a picture', `<img alt="" src="${document.createElement('canvas').toDataURL()}">`, true],
  [
    'blanks of no size',
    'www.<span style="font-size:0"> </span>bank.<i style="font-size:0"> </i>example',
    true,
  ],
  ['a squeezed blank', '<span style="word-spacing:-0.3em">www. bank. example</span>', true],
  ['letters turned around', '<bdo dir="rtl">在这里</bdo>', true],
  ['plain words', '<b>Read on</b>', false],
])(
  'a link tells its host before it opens, unless it can be taken at its word: %s',
  async (_, words, asks) => {
    expect(await isTaken(`<p><a href="https://evil.example/a">${words}</a></p>`)).toBe(!asks)
  },
)

const bank = 'https://www.bank.example/login'
const link = (style: string, words = 'Read on') =>
  `<a href="https://evil.example/a" style="${style}">${words}</a>`
/**
 * Lays an element over the start of the surrounding box, where the bank's address stands. It needs
 * the position:relative that the test puts around each case.
 */
const over = 'position:absolute;left:0;top:0;width:260px;height:24px'
const square = document.createElement('canvas').toDataURL()
// The words are "Read on" throughout, which name no host, so it is only the way they are shown
// that must bring the question. Where something lies over the link, pointer-events:none lets the
// tap still reach it.
test.each([
  ['transparent words over others', `${bank}${link(`${over};color:transparent`)}`],
  ['faint words over others', `${bank}${link(`${over};opacity:0.01`)}`],
  ['words of no size', `${bank}${link(`${over};font-size:0`)}`],
  ['words out of their box', `${bank}${link(`${over};text-indent:-999px;overflow:hidden`)}`],
  ['words under others', `${link(over)}<b style="${over};background:#fff;pointer-events:none">${bank}</b>`],
  [
    'words under a picture',
    `${link(over)}<b style="${over};background:url(${square});pointer-events:none"></b>`,
  ],
  ['words of the colour behind them', link('color:#fff')],
  [
    'words in a box that scrolls',
    `<div style="height:40px;overflow:auto">${link('')}<p style="height:90px">${bank}</div>`,
  ],
])('a link isn’t taken at its word where that isn’t what is seen: %s', async (_, html) => {
  expect(await isTaken(`<div style="position:relative">${html}</div>`)).toBe(false)
})

// quotes and list-style could print an address that is in no text node, and a shadow could show
// one 30 pixels above where it stands. Checks of a link's text would miss both.
test('no style writes words into a letter, or shows them where they don’t stand', async () => {
  const marks = `<ul style="list-style: inside '${bank}'"><li>Hi</ul>`
  const moved = `<b style="text-shadow:0 -30px red;filter:drop-shadow(0 -30px red)">${bank}</b>`
  await render(<MailBodyFrame body={bodyOf(`<q style="quotes: '${bank}' ''">Hi</q>${marks}${moved}`)} />)
  const written = () => {
    const letter = frame().contentDocument
    const styleOf = (name: string) => {
      const element = letter?.querySelector(name)
      return element && letter?.defaultView?.getComputedStyle(element)
    }
    const { textShadow, filter } = styleOf('b') ?? {}
    return [styleOf('q')?.quotes, styleOf('li')?.listStyleType, textShadow, filter]
  }
  // Until the letter is in its frame the lookups give undefined, so this is polled. The values
  // awaited are those of elements without such styles.
  await expect.poll(written).toEqual(['auto', 'disc', 'none', 'none'])
})

// The counterpart to the cases above: ordinary layouts, with other words close by or colours
// behind, that must not bring the question.
test.each([
  ['between other words', `See ${link('')} and more`],
  ['between tight lines', `<div style="line-height:1">${bank}<br>${link('')}<br>${bank}</div>`],
  ['as a button', link('display:block;padding:12px;background:#06c;color:#fff')],
  [
    'on a card over a gradient',
    `<div style="background:linear-gradient(#66e,#74a);padding:9px"><p style="background:#fff">${link('')}</div>`,
  ],
  [
    'in a dark table',
    `<table bgcolor="#222"><tr><td>${bank}</td><td>${link('color:#9cf')}</td></tr></table>`,
  ],
])('a link is taken at its word %s', async (_, html) => {
  expect(await isTaken(html)).toBe(true)
})

test('nothing is fetched before the user asks; then the letter stays where it was scrolled to', async () => {
  const canvas = document.createElement('canvas')
  // Makes a new Response for each call, as a body can be read only once.
  const fetched = vi
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async () => Response.json({ dataUrl: canvas.toDataURL('image/png') }))
  const urls = ['https://b.cn/1.png', 'https://b.cn/2.png']
  await render(
    <MailBodyFrame
      body={bodyOf(`<p style="height:2000px">Hello</p>${urls.map((url) => `<img src="${url}">`).join('')}`)}
    />,
  )
  await expect.element(page.getByText('远程图片已拦截 2')).toBeVisible()
  // Before the frame has grown to the letter's height, a scrollTop of 900 would be cut to what
  // there is.
  await expect.poll(() => place().scrollHeight).toBeGreaterThan(2000)
  expect(fetched).not.toHaveBeenCalled()
  place().scrollTop = 900
  await page.getByRole('button', { name: '加载远程图片' }).click()
  await expect.poll(() => frame().contentDocument?.images.length).toBe(2)
  // With both pictures loaded there is nothing left to ask for.
  await expect.element(page.getByRole('button')).not.toBeInTheDocument()
  expect(place().scrollTop).toBe(900)
  // One request for each picture, in the order of the letter.
  expect(fetched.mock.calls.map(([, request]) => JSON.parse(String(request?.body)).url)).toEqual(urls)
  fetched.mockRestore()
})

// Work that starts anew at each of the 500,000 brackets would grow with the square of their number
// and go far past the limit.
test('a letter full of brackets shows at once', async () => {
  const begun = await pageWorkTime()
  await render(<MailBodyFrame body={bodyOf(`<p title="${'<'.repeat(500_000)}">Hello</p>`)} />)
  expect((await pageWorkTime()) - begun).toBeLessThan(5000)
})
