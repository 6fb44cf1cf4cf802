/*
 * Tests how selections are read, judged and drawn, on real ranges laid out by a browser. The
 * helpers build a message in the page, find a range by its text and select it in the document.
 * Page and selection are shared by the tests, so both are emptied after each one.
 */
import { afterEach, expect, test } from 'vitest'
import { pageWorkTime } from '../testPageWork.ts'
import { selectionTextWithLinks } from './messageLinks.ts'
import { isQuotableRange, pointInSelection, quoteSelectionIn, rangeBetween } from './quotable.ts'
import { WordSelection, wordSelectionSource } from './WordSelection.ts'
import { nearestWordRange, selectWordAt, wordRangeAt } from './wordRanges.ts'

afterEach(() => {
  document.getSelection()?.removeAllRanges()
  document.body.replaceChildren()
})

/** A message as the chat draws it. */
function message(html: string, width = 300) {
  const thread = document.createElement('div')
  // Lines are 40 pixels high, which the test of the folded text counts on.
  thread.style.cssText = `width: ${width}px; font: 20px/40px monospace`
  thread.innerHTML = `<div data-quote-body="im">${html}</div>`
  document.body.append(thread)
  return { thread, body: thread.querySelector<HTMLElement>('[data-quote-body]')! }
}

/**
 * Takes the first text node that holds the whole text; a text split between elements is not found
 * and throws.
 */
function rangeOf(element: Element, text: string) {
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    const at = node.data.indexOf(text)
    if (at >= 0) return rangeBetween(node, at, node, at + text.length)
  }
  throw new Error(`no "${text}"`)
}

/**
 * Selects from the beginning of one range to the end of another, or just the one.
 */
function select(from: Range, to = from) {
  const range = rangeBetween(from.startContainer, from.startOffset, to.endContainer, to.endOffset)
  document.getSelection()!.removeAllRanges()
  document.getSelection()!.addRange(range)
  return range
}

const middleOf = (range: Range) => {
  const { height, left, top, width } = range.getBoundingClientRect()
  return [left + width / 2, top + height / 2] as const
}

test('a selection inside one text can be quoted, one that touches anything else cannot', () => {
  const { body, thread } = message('one <b>two</b> three<figcaption>js <button>copy</button></figcaption>')
  const other = message('another')
  select(rangeOf(body, 'one'), rangeOf(body, 'two'))
  expect(quoteSelectionIn(thread)).toMatchObject({ body, text: 'one two' })
  expect(quoteSelectionIn(other.thread)).toBeUndefined()
  // "js" stands in a figcaption, an excluded part. The next selection ends in another message, and
  // the last one holds nothing but a blank.
  select(rangeOf(body, 'two'), rangeOf(body, 'js'))
  expect(quoteSelectionIn(thread)).toBeUndefined()
  select(rangeOf(body, 'two'), rangeOf(other.body, 'another'))
  expect(quoteSelectionIn(document.body)).toBeUndefined()
  select(rangeOf(body, ' '))
  expect(quoteSelectionIn(thread)).toBeUndefined()
})

// Each address is found by counting the letters before it. The first begins after 100, the second
// after 9 + 100 more, at 209. Time is bounded here by nothing but the runner's own limit.
test('thousands of addresses are read as they were written, and soon', () => {
  const words = 'words '.repeat(20)
  const written = 'https://a.example/report'
  const { body, thread } = message(`<p>${words}<a data-written="${written}">a.example</a></p>`.repeat(2500))
  document.getSelection()!.selectAllChildren(body)
  expect(quoteSelectionIn(thread)?.text.split(/\n+/)).toEqual(Array(2500).fill(words + written))
})

test('one entry of the list of links can be quoted by itself', () => {
  // The list is marked as unquoted, yet a range within one link passes. Begun in the text before
  // it, the range has the body as its common ancestor and is refused for touching the list.
  const list =
    '<ul data-unquoted data-reference-links><li><a href="https://a.example/">a.example</a></li></ul>'
  const { body } = message(`text ${list}`)
  expect(isQuotableRange(body, rangeOf(body, 'a.ex'))).toBe(true)
  expect(isQuotableRange(body, select(rangeOf(body, 'text'), rangeOf(body, 'a.ex')))).toBe(false)
})

/**
 * The icon is hidden from screen readers, but an svg is exempt from that exclusion, so the link
 * stays quotable.
 */
const link =
  '<a class="im-inline-link" href="https://a.example/report"><svg aria-hidden="true"></svg>the report</a>'

test('a link that is selected whole gives its address, half of it what is written', () => {
  const { body } = message(`<p>See ${link} now</p><p>and <a href="#x">here</a></p>`)
  const read = (range: Range) => selectionTextWithLinks(body, range)
  // Up to the end of the link 14 characters are read, 10 of them its caption, so the address
  // replaces those from 4 to 14. "here" lacks the class of an inline link and stays as written.
  expect(read(select(rangeOf(body, 'See'), rangeOf(body, 'here')))).toBe(
    'See https://a.example/report now\n\nand here',
  )
  expect(read(rangeOf(body, 'report'))).toBe('report')
  // Reading borrows the document's selection and leaves it empty.
  expect(document.getSelection()!.rangeCount).toBe(0)
})

test('a press finds the word under it, and none in the gap beside the text', () => {
  const { body } = message('alpha beta<br>gamma')
  const beta = rangeOf(body, 'beta')
  expect(String(wordRangeAt(body, ...middleOf(beta)))).toBe('beta')
  // The point lies 40 pixels right of the second line's only word: the strict search finds
  // nothing, the nearest one takes that word.
  const { right, top } = rangeOf(body, 'gamma').getBoundingClientRect()
  expect(wordRangeAt(body, right + 40, top + 5)).toBeUndefined()
  expect(String(nearestWordRange(body, right + 40, top + 5))).toBe('gamma')
  selectWordAt(body, ...middleOf(beta))
  const selected = quoteSelectionIn(body.parentElement!)
  expect(selected?.text).toBe('beta')
  expect(pointInSelection(selected, body, ...middleOf(beta))).toBe(true)
  expect(pointInSelection(selected, body, right + 40, top)).toBe(false)
  expect(pointInSelection(selected, body)).toBe(true)
})

test('a link is taken whole, and what is no text never', () => {
  const { body } = message(`go ${link} <button>press</button>`)
  expect(String(nearestWordRange(body, ...middleOf(rangeOf(body, 'report'))))).toBe('the report')
  // The button's own label is passed over, and the nearest text is the link, taken with both its
  // words.
  expect(String(nearestWordRange(body, ...middleOf(rangeOf(body, 'press'))))).toBe('the report')
})

test('in a text of 20,000 characters the nearest word is found within a frame or two', async () => {
  // 15 characters, 1400 times, make 21,000.
  const { body } = message('weeks of words '.repeat(1400))
  const { bottom, right } = body.getBoundingClientRect()
  const began = await pageWorkTime()
  expect(String(nearestWordRange(body, right, bottom - 60))).toMatch(/weeks|of|words/)
  expect((await pageWorkTime()) - began).toBeLessThan(100)
})

test('what is picked in a folded text is marked no further than the message goes', () => {
  const { body, thread } = message(`<div style="height: 80px; overflow: hidden">${'long '.repeat(200)}</div>`)
  thread.style.height = '600px'
  // The mark must equal the 7 given to the source below, or update would close instead of drawing.
  thread.dataset.seq = '7'
  const range = document.createRange()
  range.selectNodeContents(body.firstElementChild!.firstChild!)
  const words = new WordSelection(wordSelectionSource(body, range, 7, ''), thread, false, () => {})
  words.update()
  const { boxes } = words.snapshot()
  // The body is 80 pixels high, which is two lines of 40. The thread alone, at 600, would let 15
  // through.
  expect(boxes).toHaveLength(2)
})
