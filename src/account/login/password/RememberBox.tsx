/*
 * Draws the checkbox for keeping the password on this device; the caller owns the value and stores
 * it.
 */
import { useTr } from '#i18n/locale.ts'
import { Checkbox } from '#ui/kit/Checkbox.tsx'

export interface RememberControl {
  value: boolean
  onChange: (checked: boolean) => void
}

export function RememberBox({ value, onChange }: RememberControl) {
  const tr = useTr()
  return (
    <Checkbox checked={value} onChange={onChange}>
      {tr('记住密码（保存在本机，退出登录后也保留）')}
    </Checkbox>
  )
}
