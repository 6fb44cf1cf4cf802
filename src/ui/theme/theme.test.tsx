/*
 * Checks themes and safe area in a real browser, with its computed styles and its `localStorage`.
 * The current theme, the root element and the storage are shared by all tests, so after each one
 * the default theme is set again and the inline properties are dropped.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { readSafeAreaInsets, WindowSizeStore } from './safeArea.ts'
import { currentTheme, pageBackgroundColor, setTheme, useTheme, watchLegacyTheme } from './themes.ts'
import { themeStorageKey, themes } from './themeTable.ts'

const root = document.documentElement

afterEach(() => {
  setTheme('lark')
  root.removeAttribute('style')
})

test.each(themes)('the styles of $id have the ground that the page starts with', ({ id, themeColor }) => {
  setTheme(id)
  expect([root.dataset.theme, pageBackgroundColor()]).toEqual([id, themeColor])
})

const Shown = () => <output>{useTheme()[0]}</output>

test('a chosen theme is kept and shown, under the name that it has today', async () => {
  const screen = await render(<Shown />)
  setTheme('dark')
  await expect.element(screen.getByRole('status')).toHaveTextContent('dark')
  expect(localStorage.getItem(themeStorageKey)).toBe('dark')
  // An old name is no theme id, so `setTheme` falls back to the default and stores that instead.
  setTheme('qq-classic')
  await expect.element(screen.getByRole('status')).toHaveTextContent('lark')
  expect(localStorage.getItem(themeStorageKey)).toBe('lark')
})

test('another window is followed only to the theme of an older version', () => {
  const stop = watchLegacyTheme()
  const written = (newValue: string) => {
    // A browser sends storage events only to other windows, so the event is made by hand. The
    // value is written first, because the watcher reads the storage again before it acts.
    localStorage.setItem(themeStorageKey, newValue)
    const change = { key: themeStorageKey, newValue, storageArea: localStorage }
    window.dispatchEvent(new StorageEvent('storage', change))
    return currentTheme()
  }
  setTheme('dark')
  // `line` is a theme of today and no old name, so this window keeps its own.
  expect(written('line')).toBe('dark')
  expect(written('qq')).toBe('lark')
  expect(localStorage.getItem(themeStorageKey)).toBe('lark')
  setTheme('dark')
  stop()
  expect(written('qq')).toBe('dark')
})

describe('the safe area', () => {
  // A negative length and a word are both invalid as a padding, which then counts as 0; fractions
  // are kept.
  test.each([
    ['12.5px', 12.5],
    ['-3px', 0],
    ['wide', 0],
  ])('%s at the left leaves %d', (value, left) => {
    root.style.setProperty('--safe-left', value)
    expect(readSafeAreaInsets()).toEqual({ top: 0, right: 0, bottom: 0, left })
  })

  test('ends at the keyboard, which covers the edge of the screen', () => {
    root.classList.add('android-native')
    // `readSafeAreaInsets` asks only for `--safe-bottom`; this property and `--kb` reach it
    // through the stylesheet.
    root.style.setProperty('--glass-navigation-bottom', '48px')
    expect(readSafeAreaInsets().bottom).toBe(48)
    root.style.setProperty('--kb', '300px')
    expect(readSafeAreaInsets().bottom).toBe(0)
    root.classList.remove('android-native')
  })

  test('makes a new record of the window only when something changed', () => {
    const store = new WindowSizeStore()
    const heard = vi.fn()
    const stop = store.subscribe(heard)
    const first = store.snapshot()
    expect([first.width, first.height]).toEqual([window.innerWidth, window.innerHeight])
    window.dispatchEvent(new Event('resize'))
    expect(heard).toHaveBeenCalledOnce()
    // The event made the store measure again, but equal values keep the old record.
    expect(store.snapshot()).toBe(first)
    root.style.setProperty('--safe-top', '44px')
    // No event has come since the last measuring and the size is the same, so the new inset isn't
    // read yet.
    expect(store.snapshot()).toBe(first)
    window.dispatchEvent(new Event('orientationchange'))
    expect(store.snapshot().insets.top).toBe(44)
    stop()
    window.dispatchEvent(new Event('resize'))
    // One resize and one turn were heard; the resize after `stop` wasn't.
    expect(heard).toHaveBeenCalledTimes(2)
  })
})
