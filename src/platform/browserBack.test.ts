/*
 * Runs `onBrowserBack` against a small model of the browser's history, in which `at` is the
 * current entry and -1 means that the page was left. Each Back goes through `go(-1)`, whose
 * `popstate` may make the code under test move again before the call returns.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { onBrowserBack } from './browserBack.ts'

afterEach(() => {
  vi.unstubAllGlobals()
})

/** A browser that shows the page after another one, with so many things open in it. */
function open(things: number) {
  const window = new EventTarget()
  const entries: { state: object | null; isTouched: boolean }[] = [{ state: null, isTouched: true }]
  let at = 0
  let isTouched = false
  const history = {
    get state() {
      return entries[at]?.state
    },
    // As in a browser, pushing drops whatever lay ahead of the current entry.
    pushState: (state: object) => void entries.splice(++at, entries.length, { state, isTouched }),
    go(by: number) {
      at += by
      if (at >= 0) window.dispatchEvent(new Event('popstate'))
    },
  }
  vi.stubGlobal('window', window)
  vi.stubGlobal('history', history)
  // The first check keeps the count at 0 once nothing is open, however often it is asked.
  onBrowserBack(() => things > 0 && things-- > 0)
  return {
    go: history.go,
    touch() {
      isTouched = true
      window.dispatchEvent(new Event('pointerup'))
      isTouched = false
    },
    /** Safari passes over entries that came without a touch. */
    isKept: () => entries.every((entry) => entry.isTouched),
    left: () => [things, at < 0],
  }
}

test('each Back closes one thing, however often, and the next one after that leaves the page', () => {
  const browser = open(7)
  for (let left = 6; left >= 0; left--) {
    browser.touch()
    browser.go(-1)
    expect([...browser.left(), browser.isKept()]).toEqual([left, false, true])
  }
  browser.go(-1)
  expect(browser.left()).toEqual([0, true])
})

test('Forward closes nothing, and Backs without a touch between them all count', () => {
  const browser = open(7)
  browser.touch()
  browser.go(-1)
  browser.go(1)
  expect(browser.left()).toEqual([6, false])
  // One touch has to last for all six: the Backs land on entries 4, 3, 2 and 1, from where the
  // code jumps forward to 5, and then on 4 and 3.
  for (let left = 5; left >= 0; left--) {
    browser.go(-1)
    expect([...browser.left(), browser.isKept()]).toEqual([left, false, true])
  }
  browser.go(-1)
  expect(browser.left()).toEqual([0, true])
})
