import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { AssistantSwitchSheet } from './AssistantSwitchSheet.tsx'

setLocale('zh')

test('the assistant of a computer that is off can be read too', async () => {
  const onSwitch = vi.fn()
  const hosts = [
    { device: 'mac', name: '书房', online: true },
    { device: 'pc', name: '办公', online: false },
  ]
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
  await page.getByRole('button', { name: /办公/ }).click()
  expect(onSwitch).toHaveBeenCalledExactlyOnceWith(hosts[1])
})

test('the assistant in the cloud stands among the others', async () => {
  const onSwitch = vi.fn()
  const cloud = { device: 'cloud-1', name: '云 Nimbra', online: true }
  const nothing = () => {}
  await render(
    <AssistantSwitchSheet
      hosts={[cloud, { device: 'mac', name: '书房', online: true }]}
      current="mac"
      isCloud={false}
      onSwitch={onSwitch}
      onAll={nothing}
      close={closeWith(nothing)}
    />,
  )
  await page.getByRole('button', { name: /我的云 Nimbra/ }).click()
  expect(onSwitch).toHaveBeenCalledExactlyOnceWith(cloud)
})
