/*
 * Tries ScrollMemory without a browser, on a plain object that scrolls, a store in memory and a
 * clock moved by hand. `phone` ties these together for each test: `draw` plays a rendering, and
 * `scrollTo` plays the user by moving the element and then reporting it. Delayed saves run only
 * when a test advances the clock.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { ScrollMemory } from './ScrollMemory.ts'

/** An element that scrolls as far as its rows reach. */
function list(height = 1000) {
  let top = 0
  return {
    height,
    clientHeight: 100,
    get scrollTop() {
      return top
    },
    set scrollTop(wanted: number) {
      // With a height of 300 and 100 in sight, a wish for 600 ends at 200.
      top = Math.max(0, Math.min(wanted, this.height - this.clientHeight))
    },
  }
}

function phone(kept: Record<string, string> = {}) {
  const store = memoryKeyValue(kept)
  const clock = new ManualClock()
  const memory = new ScrollMemory(store, clock)
  const element = list()
  const draw = (changes: { active?: boolean; key?: string; restore?: boolean } = {}) =>
    memory.follow({ element, active: true, key: 'list', ...changes })
  const scrollTo = (top: number) => {
    element.scrollTop = top
    memory.scrolled()
  }
  return { store, clock, memory, element, draw, scrollTo }
}

test('rows that come late bring the list to its place, unless the user has scrolled', () => {
  const { draw, element, memory } = phone({ list: '600' })
  element.height = 300
  draw()
  // Plays the event that follows the list's own move. The position is still the 200 it was put at,
  // so this doesn't count as the user's scrolling and the wish for 600 stays open.
  memory.scrolled()
  expect(element.scrollTop).toBe(200)
  element.height = 1000
  draw()
  memory.scrolled()
  expect(element.scrollTop).toBe(600)

  const other = phone({ list: '600' })
  other.element.height = 300
  other.draw()
  // 50 is not where the list was put, so this counts as the user and ends the restoring.
  other.scrollTo(50)
  other.element.height = 1000
  other.draw()
  expect(other.element.scrollTop).toBe(50)
})

test('each search keeps a place of its own, saved before the next one begins', async () => {
  const { clock, draw, element, scrollTo, store } = phone({ found: '70' })
  draw()
  scrollTo(400)
  // The change of key saves 400 at once, without the delay of 150 ms, and only then reads the 70
  // of the new key.
  draw({ key: 'found' })
  expect([store.get('list'), element.scrollTop]).toEqual(['400', 70])
  scrollTo(0)
  await clock.advance(150)
  // A top of 0 is kept as a missing entry, so the old 70 is removed.
  expect(store.get('found')).toBeUndefined()
  draw()
  expect(element.scrollTop).toBe(400)
})

test('a visit may begin at the top without losing the place', () => {
  const { draw, element, memory, store } = phone({ list: '500' })
  draw()
  memory.showTopForVisit()
  // The event of the jump to the top must not save 0 over the 500.
  memory.scrolled()
  draw()
  expect([element.scrollTop, store.get('list')]).toEqual([0, '500'])
  // Going out of sight and coming back makes a new visit, which restores again.
  draw({ active: false })
  draw()
  expect(element.scrollTop).toBe(500)
})

test('a list that is out of sight tells nothing', async () => {
  const { clock, draw, scrollTo, store } = phone({ list: '500' })
  draw({ active: false })
  scrollTo(0)
  await clock.advance(200)
  expect(store.get('list')).toBe('500')
})
