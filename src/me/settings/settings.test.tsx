/*
 * Goes through the preferences page in a real browser: opens a sheet from its row, chooses an
 * option, and expects the sheet to go and the row to show the choice.
 */
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { PreferencesPage } from './PreferencesPage.tsx'

beforeEach(() => {
  localStorage.clear()
  // The last case switches to English, so the language has to be set back.
  setLocale('zh')
})

// The row is matched in the language that holds after the choice, hence "Language" in the last
// case.
test.each([
  ['朗读音色', '知夏', /^朗读音色 ?知夏$/],
  ['朗读速度', '1.5×', /^朗读速度 ?1\.5×$/],
  ['外观', '浅色', /^外观 ?浅色$/],
  ['语言', /^English/, /^Language ?English$/],
])('what is chosen for %s holds at once and stands in the list', async (name, choice, row) => {
  const ctl = new MultiNodeController()
  Object.defineProperty(ctl, 'listSpeechVoices', { value: async () => [{ id: 'v1', name: '知夏' }] })
  await render(<PreferencesPage ctl={ctl} onOpen={() => {}} onBack={() => {}} over={undefined} />)
  // Matched by its beginning, as a row's accessible name also contains its value.
  await page.getByRole('button', { name: new RegExp(`^${name}`) }).click()
  const sheet = page.getByRole('dialog')
  await sheet.getByRole('button', { name: choice, exact: true }).click()
  await expect.element(sheet).not.toBeInTheDocument()
  await expect.element(page.getByRole('button', { name: row })).toBeVisible()
})
