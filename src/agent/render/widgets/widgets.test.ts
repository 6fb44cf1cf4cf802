/*
 * Checks the widget logic without a browser: how replies are cut up, what can be drawn of
 * half-written markup, when WidgetPages loads and swaps its pages, and what RunningWidgets
 * remembers. Time comes from a manual clock and storage from memory, so a later start of the app
 * is simply another RunningWidgets on the same storage.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { splitWidgetSegments, widgetsByTitle, withoutOpenTag } from '#shared/transcript/widgets.ts'
import { RunningWidgets } from './RunningWidgets.ts'
import { WidgetPages } from './WidgetPages.ts'
import { finishedMarkup } from './widgetDocument.ts'

/** Widgets stand in square brackets. */
const sketch = (text: string) =>
  splitWidgetSegments(text).map((segment) => (segment.kind === 'widget' ? `[${segment.html}]` : segment.text))

// Blank words are dropped before a widget that is still open, but kept before a closed one, as the
// line break between the two widgets shows. A tag without its closing bracket stays text.
test.each([
  ['before <show_widget> <b>a</b> </show_widget> after', ['before ', '[<b>a</b>]', ' after']],
  ['<SHOW_WIDGET title="x">a</Show_Widget>\n<show_widget>b</show_widget>', ['[a]', '\n', '[b]']],
  ['text\n<show_widget title="x"><p>gro', ['text\n', '[<p>gro]']],
  ['a</show_widget>\n <show_widget> ', ['a</show_widget>\n ', '[]']],
  ['\n <show_widget>a', ['[a]']],
  ['no tag <show_widget', ['no tag <show_widget']],
  ['', []],
])('%j', (text, segments) => expect(sketch(text)).toEqual(segments))

test('where it can’t be drawn, a widget goes by its title', () =>
  expect(widgetsByTitle('看：\n\n<show_widget title="用时"><p>a</p></show_widget>\n\n好<show_widget>b')).toBe(
    '看：\n\n用时\n\n好',
  ))

// An end is cut only if it can still become the widget's tag: a lone bracket can, one followed by
// b can't.
test.each([
  ['text <', 'text '],
  ['text <show_', 'text '],
  ['text <show_widget title="a', 'text '],
  ['text <b', 'text <b'],
  ['a < b and c', 'a < b and c'],
  ['<show_widget>a', '<show_widget>a'],
])('while it grows, %j is %j', (text, shown) => expect(withoutOpenTag(text)).toBe(shown))

// A bracket inside a comment or script closes nothing, and a style tag quoted in a finished script
// opens nothing.
test.each([
  ['<style>a { b', ''],
  ['<p>a</p><script>if (a < b) go(', '<p>a</p>'],
  ['<script>if (a < b) go()</script><p>a</p>', '<script>if (a < b) go()</script><p>a</p>'],
  ['<p>a</p><!-- a > b', '<p>a</p>'],
  ['<p>a</p><div class="b', '<p>a</p>'],
  ['<script>"<style>"</script>a', '<script>"<style>"</script>a'],
])('of %j one can draw %j', (html, drawn) => expect(finishedMarkup(html)).toBe(drawn))

function widget() {
  const clock = new ManualClock()
  const pages = new WidgetPages('1', clock)
  // Speaks for the newest page, because told ignores the shown one as long as another is loading.
  const tell = (height: unknown) => {
    const { shown, next } = pages.snapshot()
    pages.told((next ?? shown).id, { __tovraWidgetHeight: height })
  }
  const seen = () => {
    const { shown, next } = pages.snapshot()
    return next ? `${shown.html}, ${next.html} loads` : shown.html
  }
  return { clock, pages, tell, seen }
}

test('a page that grows is loaded twice a second at most, out of sight, and its last state at once', async () => {
  const { clock, pages, tell, seen } = widget()
  tell(200)
  // Each write cancels the timer of the one before, so after 500 ms only 1234 is loaded and the
  // two between never are.
  for (const html of ['12', '123', '1234']) pages.write(html, true)
  expect(seen()).toBe('1')
  await clock.advance(500)
  expect(seen()).toBe('1, 1234 loads')
  // It can't load yet, as 1234 is still the next page. When that tells its height it is shown, and
  // 12345 gets a timer for 500 ms after the last start.
  pages.write('12345', true)
  tell(300)
  expect(seen()).toBe('1234')
  // Not growing any more, so it loads without waiting, and the timer for 12345 is cancelled.
  pages.write('123456', false)
  expect(seen()).toBe('1234, 123456 loads')
  tell(400)
  expect(seen()).toBe('123456')
  expect(pages.snapshot().height).toBe(400)
})

test('a page that never tells its height is shown all the same', async () => {
  const { clock, pages, seen } = widget()
  pages.write('2', false)
  // Longer than the 1500 ms after which a silent page is shown.
  await clock.advance(2000)
  expect(seen()).toBe('2')
})

// Numbers are rounded and kept within 70 to 1400. What isn't a finite number is ignored, so the
// first height of 180 stays.
test.each([
  [5000, 1400],
  [10, 70],
  [180.6, 181],
  [Number.NaN, 180],
  [Number.POSITIVE_INFINITY, 180],
  ['300', 180],
])('a height of %s becomes %s', (told, height) => {
  const { pages, tell } = widget()
  tell(told)
  expect(pages.snapshot().height).toBe(height)
})

test('a widget that was running when the page froze is known from then on, also if it was half written', () => {
  const storage = memoryKeyValue()
  const page = new RunningWidgets(storage)
  // Ended at once by the function that start returns; the next one is never ended.
  page.start('<p>calm</p>')()
  page.start('<script>for (;;);</script>')
  // Twice, because asking must not use up the record: the second later start has to know it as
  // well.
  for (let start = 0; start < 2; start++) {
    const later = new RunningWidgets(storage)
    expect(later.hasHalted('<script>for (;;);</script><p>and more')).toBe(true)
    expect(later.hasHalted('<p>calm</p>')).toBe(false)
  }
})

test('a page that was hidden before it ended was well', () => {
  const storage = memoryKeyValue()
  const page = new RunningWidgets(storage)
  const [first, second] = ['<script>a()</script>', '<script>b()</script>']
  page.start(first)
  // While the page is hidden its unfinished runs don't count as halted, since it may be closed
  // without notice.
  page.setSeen(false)
  page.start(second)
  expect(new RunningWidgets(storage).hasHalted(first)).toBe(false)
  // Seen again, the first run is still unfinished and counts once more.
  page.setSeen(true)
  expect(new RunningWidgets(storage).hasHalted(first)).toBe(true)
})

test('the empty beginning of a widget halts none of the others', () => {
  const storage = memoryKeyValue()
  // The opening div is also how the markup asked about below begins, yet so common a beginning
  // must not be enough to recognise a widget by.
  for (const beginning of ['', '<div class="card">']) new RunningWidgets(storage).start(beginning)
  expect(new RunningWidgets(storage).hasHalted('<div class="card"><p>another</p></div>')).toBe(false)
})
