/*
 * Mounts the pet settings page against a stubbed relay, first without credentials and then with
 * them, and checks that the notice gives way to the pet without any tap.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { PetStore } from '../PetStore.ts'
import { PetSettingsPage } from './PetSettingsPage.tsx'

const pet = {
  id: 'a',
  name: '小狐',
  revision: 'f'.repeat(64),
  layout: 'tovra-8x11-v1',
  bytes: 9,
  mimeType: 'image/png',
}

test('own pets that couldn’t be synced are there by themselves once the relay is back', async () => {
  setLocale('zh')
  const ctl = new MultiNodeController()
  const auth = vi.spyOn(ctl, 'httpAuth').mockReturnValue(null)
  // Only the list is answered and anything else gets a 404, so the test rests on the list alone.
  vi.stubGlobal('fetch', async (url: string) =>
    url.endsWith('/app/pets') ? Response.json({ pets: [pet] }) : new Response(null, { status: 404 }),
  )
  const store = new PetStore('account:1', memoryKeyValue())
  await render(<PetSettingsPage ctl={ctl} store={store} onBack={() => {}} />)
  await expect.element(page.getByText('暂时无法同步，已缓存的桌宠仍可使用。')).toBeVisible()
  // Credentials and status are both in place before `changed()` is called, so whatever that sets
  // off finds the relay usable.
  auth.mockReturnValue({ base: 'https://relay.example.org', token: 't' })
  ctl.primary.status = 'online'
  ctl.changed()
  await expect.element(page.getByText('小狐')).toBeVisible()
  await expect.element(page.getByText('暂时无法同步，已缓存的桌宠仍可使用。')).not.toBeInTheDocument()
  vi.unstubAllGlobals()
})
