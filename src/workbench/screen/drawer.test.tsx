/*
 * Checks in a real browser that the results search keeps its text while the drawer is closed, and
 * that it takes the focus only when asked for.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { testRelay, weekly } from '../results/detail/testRelay.ts'
import { Drawer } from './Drawer.tsx'
import { navigationOf } from './Navigation.ts'

setLocale('zh')

test('a search among the results takes the keyboard, and is still in sight after a look at a hit', async () => {
  const { answers, clock, workbench } = testRelay()
  answers.undefined = () => ({ results: [weekly] })
  const screen = await render(<Drawer workbench={workbench} />)
  const navigation = navigationOf(workbench)
  navigation.toggleDrawer('results')
  await screen.getByRole('button', { name: '搜索成果' }).click()
  // Nothing clicks into the box first: the letter arrives only if the search took the focus by
  // itself.
  await userEvent.keyboard('周')
  await clock.advance(200)
  // Opening a result closes the drawer, which takes the box away but leaves the query in the
  // store.
  navigation.openResult(weekly)
  await expect.element(screen.getByRole('searchbox')).not.toBeInTheDocument()
  navigation.toggleDrawer('results')
  await expect.element(screen.getByRole('searchbox')).toHaveValue('周')
  await expect.element(screen.getByRole('searchbox')).not.toHaveFocus()
  // The same button toggles, so this second click ends the search.
  await screen.getByRole('button', { name: '搜索成果' }).click()
  await expect.element(screen.getByRole('searchbox')).not.toBeInTheDocument()
})
