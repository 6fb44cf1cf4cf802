/*
 * Renders the location fields as on an iPhone and checks that latitude and longitude don't ask for
 * a special keyboard, on which a value such as -33.9 couldn't be typed.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { playPhone } from '../../../../sandbox/shell/page/playPhone.ts'
import type { FieldsProps } from './AttendanceFields.tsx'

playPhone('ios')
/**
 * Imported only now, because static imports would run before `playPhone`.
 */
const { LocationFields } = await import('./LocationFields.tsx')

test('places south of the equator can be typed on an iPhone, whose number pad has no minus', async () => {
  const form = { require: 'none', mobileOnly: false, ips: '', lat: '-33.9', lng: '', radius: '', label: '' }
  const store = { subscribe: () => () => {}, snapshot: () => ({}) }
  const props = { form, editing: { edit: vi.fn(), ...store } }
  const page = await render(<LocationFields {...(props as unknown as FieldsProps)} />)
  await expect.element(page.getByRole('textbox', { name: '纬度' })).not.toHaveAttribute('inputmode')
  await expect.element(page.getByRole('textbox', { name: '经度' })).not.toHaveAttribute('inputmode')
})
