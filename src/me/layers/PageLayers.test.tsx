/*
 * Drives `PageLayers` in a real browser through a small tab with two pages, one opened from the
 * other. The path lives in the tab's state: buttons add to it through `openPage`, and the
 * component's `onClose` shortens it through `closePage`. The tests check Back, what is visible on
 * narrow and wide screens, and that typed text survives while a page is out of sight.
 */
import { useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { dispatchBack } from '#ui/layers/back.ts'
import { PageLayers } from './PageLayers.tsx'
import { closePage, openPage, type PagePath } from './pagePath.ts'

type Page = 'services' | 'cache'

function Tab() {
  const [path, setPath] = useState<PagePath<Page>>([])
  // `from` names the page the button stands on; the list's button leaves it out. The updater form
  // works on the latest path.
  const open = (next: Page, from?: Page) => () => setPath((path) => openPage(path, next, from))
  return (
    <div style={{ display: 'flex', height: '100vh' }}>
      <PageLayers<Page>
        list={
          <button type="button" onClick={open('services')}>
            services
          </button>
        }
        path={path}
        onClose={(page) => setPath((path) => closePage(path, page))}
        canSwipe={() => true}
        empty={<p>nothing open</p>}
        render={(shown, back) => (
          <section aria-label={shown}>
            <input aria-label={`note in ${shown}`} />
            <button type="button" onClick={back}>
              back from {shown}
            </button>
            {shown === 'services' && (
              <button type="button" onClick={open('cache', 'services')}>
                cache
              </button>
            )}
          </section>
        )}
      />
    </div>
  )
}

const button = (name: string) => page.getByRole('button', { name, exact: true })

// The second test changes the viewport, so the phone size is restored for whatever runs next.
afterEach(() => page.viewport(390, 844))

test('a page closes step by step, and the one beneath is as it was left', async () => {
  await render(<Tab />)
  // With an empty path no handler takes the Back, hence false.
  expect(dispatchBack()).toBe(false)
  await button('services').click()
  await page.getByRole('textbox', { name: 'note in services' }).fill('half a word')
  await button('cache').click()
  await expect.element(button('back from cache')).toBeVisible()
  // The covered page stays mounted but hidden, and a role query skips hidden elements. It is
  // waited for because the page may leave only after the motion.
  await vi.waitFor(() => expect(page.getByRole('region', { name: 'services' }).query()).toBeNull())
  // Back closes the deepest page, leaving `services` on top. Its text is still there because it
  // was never unmounted.
  expect(dispatchBack()).toBe(true)
  await expect.element(page.getByRole('textbox', { name: 'note in services' })).toHaveValue('half a word')
  await button('back from services').click()
  await expect.element(button('services')).toBeVisible()
})

test('with room for two, the deepest stand side by side; what is typed outlives the turned screen', async () => {
  await page.viewport(1024, 768)
  await render(<Tab />)
  await expect.element(page.getByText('nothing open')).toBeVisible()
  await button('services').click()
  // One page deep, the list keeps the left column; with `cache` open as well, `services` takes
  // that place.
  await expect.element(button('services')).toBeVisible()
  await button('cache').click()
  await expect.element(page.getByRole('region', { name: 'services' })).toBeVisible()
  const note = page.getByRole('textbox', { name: 'note in cache' })
  await note.fill('half a word')
  // Narrowing leaves room for the deepest page only. The note must keep its text, which it would
  // lose if the layers were mounted anew for the other layout.
  await page.viewport(390, 844)
  await expect.element(note).toHaveValue('half a word')
  await vi.waitFor(() => expect(page.getByRole('region', { name: 'services' }).query()).toBeNull())
  await page.viewport(1024, 768)
  // `services` isn't the deepest page here, so its back button acts as a general Back and closes
  // `cache`, which lies over it. That is why `services` remains.
  await button('back from services').click()
  await expect.element(page.getByRole('region', { name: 'services' })).toBeVisible()
  expect(page.getByRole('region', { name: 'cache' }).query()).toBeNull()
})
