import { type ComponentProps, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { TextField } from '#ui/kit/TextField.tsx'

interface Props extends Omit<ComponentProps<typeof TextField>, 'type' | 'after' | 'autoComplete'> {
  autoComplete: 'current-password' | 'new-password'
  /** What was typed just now may be looked at, a password that the phone remembers never. */
  canShow?: boolean
}

export function PasswordField({ canShow = true, ...props }: Props) {
  const tr = useTr()
  const [shown, setShown] = useState(false)
  return (
    <TextField
      {...props}
      type={shown && canShow ? 'text' : 'password'}
      autoCapitalize="none"
      autoCorrect="off"
      spellCheck={false}
      after={
        canShow && (
          <IconButton
            icon={shown ? 'eyeOff' : 'eye'}
            label={tr(shown ? '隐藏密码' : '显示密码')}
            tone="faint"
            size={18}
            // The field keeps the focus and with it the keyboard.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => setShown(!shown)}
          />
        )
      }
    />
  )
}
