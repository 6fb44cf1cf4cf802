/*
 * Renders the sheet in a browser with "mac" as the current computer, clicks another row and checks
 * that the choice is passed on.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { AssistantSwitchSheet } from './AssistantSwitchSheet.tsx'

setLocale('zh')

/** The sheet over the conversation with the computer "mac". */
async function show(hosts: readonly HostRow[]) {
  const onSwitch = vi.fn()
  const nothing = () => {}
  await render(
    <AssistantSwitchSheet
      hosts={hosts}
      current="mac"
      isCloud={false}
      onSwitch={onSwitch}
      onAll={nothing}
      close={closeWith(nothing)}
    />,
  )
  return onSwitch
}

/**
 * It is the current one in both cases, so the clicked row is never the one whose choice merely
 * closes the sheet.
 */
const mac = { device: 'mac', name: '书房', online: true }

// The expected title of the cloud differs from the name in its row, because the sheet shows what
// hostName makes of it.
test.each([
  ['a computer that is off', { device: 'pc', name: '办公', online: false }, /办公/],
  ['the cloud', { device: 'cloud-1', name: '云 Nimbra', online: true }, /我的云 Nimbra/],
])('the assistant of %s can be chosen, too', async (_, other, name) => {
  const onSwitch = await show([mac, other])
  await page.getByRole('button', { name }).click()
  expect(onSwitch).toHaveBeenCalledExactlyOnceWith(other)
})
