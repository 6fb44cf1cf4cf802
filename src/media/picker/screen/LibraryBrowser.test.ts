/*
 * Checks that the browser ends at the album picked last when picks and library changes overlap
 * with answers. A fake plugin answers with promises, so whatever a test does before it awaits
 * settled() falls between a request and its answer.
 */
import { expect, test } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import type { LibraryChange } from '#platform/plugins/mediaLibrary.ts'
import { LibraryBrowser } from './LibraryBrowser.ts'
import type { PickerDeps } from './pickerDeps.ts'

const all = { id: 'all', kind: 'all', title: '', count: 9 }
const screenshots = { id: 'screenshots', kind: 'album', title: '', count: 3 }

/** Shows the whole library, which can tell that it has changed. */
async function openBrowser() {
  let change = (_: LibraryChange) => {}
  const plugin = {
    getAccess: async () => ({ access: 'full', canAsk: false, video: true }),
    // Without an id the browser would take this for no listing at all and show no session.
    openSession: async () => ({ sessionId: 's', total: 0, mediaBase: '', items: [] }),
    closeSession: async () => {},
    listAlbums: async () => ({ albums: [all, screenshots] }),
    addListener: async (event: string, listener: typeof change) => {
      if (event === 'libraryChanged') change = listener
      return { remove: async () => {} }
    },
  }
  const deps = { plugin, allowBase: () => true, onResume: () => () => {} } as unknown as PickerDeps
  const browser = new LibraryBrowser(deps, 'mixed', { onRemoved: () => {}, onPageError: () => {} })
  browser.start()
  await settled()
  return { browser, change: (event: LibraryChange) => change(event) }
}

// The change arrives while the snapshot still shows the whole library, so the browser has to
// reopen the wanted album, not the shown one.
test('an album that was picked opens though the library changes before it has', async () => {
  const { browser, change } = await openBrowser()
  browser.pickAlbum(screenshots)
  change({ inserted: 1 })
  await settled()
  expect(browser.snapshot().albumId).toBe('screenshots')
})

// The whole library is still shown at the second pick, so a comparison with the shown album would
// skip it and let the screenshots open.
test('of two albums picked in a row the last one opens, also when it is the one still shown', async () => {
  const { browser } = await openBrowser()
  browser.pickAlbum(screenshots)
  browser.pickAlbum(all)
  await settled()
  expect(browser.snapshot().albumId).toBeUndefined()
})
