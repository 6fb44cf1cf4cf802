/*
 * Checks when a failed order becomes a toast. The pane hands out a teller on each click, and the
 * test keeps it to fail the order later, while the pane is shown, hidden, unmounted or signed out
 * of.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { endGeneration } from '#relay/http/signIn.ts'
import { useLateWord } from './lateWord.ts'
import { PaneShown } from './PaneShown.tsx'

setLocale('zh')

type Teller = ReturnType<ReturnType<typeof useLateWord>>

function Pane({ onOrder }: { onOrder: (tell: Teller) => void }) {
  const order = useLateWord()
  return (
    <button type="button" onClick={() => onOrder(order('月报'))}>
      保存
    </button>
  )
}

test('a failure is told as a toast to whoever has gone on, and not to the next person', async () => {
  let told: Teller = () => {}
  const pane = (isShown: boolean) => (
    <PaneShown value={isShown}>
      <Pane onOrder={(tell) => (told = tell)} />
    </PaneShown>
  )
  const screen = await render(pane(true))
  const tell = async (text: string) => {
    void told(new Error(text))
    await new Promise(requestAnimationFrame)
    return page.getByRole('status').elements().at(-1)?.textContent
  }
  const order = () => page.getByRole('button').click()
  await order()
  // The pane is in sight, so it would show the failure itself and no toast appears.
  expect(await tell('没网')).toBeUndefined()
  await screen.rerender(pane(false))
  // The same teller now speaks: sight is looked up when the order fails, not when it was given.
  expect(await tell('太长')).toBe('月报: 太长')
  await screen.rerender(pane(true))
  await order()
  await screen.unmount()
  expect(await tell('磁盘已满')).toBe('月报: 磁盘已满')
  endGeneration()
  // The last toast is still the earlier one, so nothing was added.
  expect(await tell('已登出')).toBe('月报: 磁盘已满')
})
