/*
 * Runs the mention hook in a real browser, with a textarea as its composer and an empty group that
 * counts as loaded. Typing an "@" opens the sheet, a search is typed, and going back closes it
 * without a pick. What then stands in the message depends on whether the keyboard is a touch
 * keyboard.
 */
import { useRef, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { useMentions } from './useMentions.tsx'

setLocale('zh')

const ctl = new MultiNodeController()
const group = { info: { orgId: '', members: [], agents: [] }, isLoading: false, hasFailed: false }
/**
 * The snapshot is the same object on each call, and subscribing does nothing, as this group
 * doesn't change.
 */
const people = {
  subscribe: () => () => {},
  snapshot: () => group,
  loadRoster: async () => {},
  loadGroupInfo: async () => {},
}

function Composer() {
  const field = useRef<HTMLTextAreaElement>(null)
  const [text, write] = useState('hi ')
  const { edited, menu } = useMentions({
    ctl,
    me: 'me',
    people,
    field,
    draft: { snapshot: () => ({ text }), write },
  })
  return (
    <>
      <textarea
        ref={field}
        value={text}
        onChange={({ target }) => {
          // Within this handler text is still the value before the change, so edited can compare
          // "hi " with "hi @".
          write(target.value)
          edited(text, target.value, { end: target.value.length })
        }}
      />
      {menu}
    </>
  )
}

test.each([
  ['a phone’s keyboard searches, and the message stays as it is', true, 'hi @'],
  ['real keys type on through the sheet', false, 'hi @xyz'],
])('%s', async (_, isPhone, message) => {
  // Kept from before the spy: queries other than the faked one go to the real function, which
  // needs window as its this.
  const { matchMedia } = window
  vi.spyOn(window, 'matchMedia').mockImplementation((query) =>
    query === '(pointer: coarse)' ? ({ matches: isPhone } as MediaQueryList) : matchMedia.call(window, query),
  )
  await render(<Composer />)
  await page.getByRole('textbox').fill('hi @')
  const search = page.getByRole('searchbox')
  await expect.element(search).toBeVisible()
  // Only with real keys does the search take the focus at once.
  expect(document.activeElement === search.element()).toBe(!isPhone)
  await search.fill('xyz')
  dispatchBack()
  await expect.element(search).not.toBeInTheDocument()
  // With real keys the search goes in behind the "@", as "hi @" plus "xyz"; on a phone it is
  // dropped.
  await expect.element(page.getByRole('textbox')).toHaveValue(message)
})
