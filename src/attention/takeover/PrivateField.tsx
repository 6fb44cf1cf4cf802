import type { KeyboardEvent } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { TextField } from '#ui/kit/TextField.tsx'
import type { QuestionRequest } from '../answer/asks.ts'
import { asksMailAuthCode } from './browserPrompt.ts'

interface Props {
  request: QuestionRequest
  value: string
  onChange: (value: string) => void
  autoFocus?: boolean
  readOnly?: boolean
}

/** For what only the user knows. Whoever shows it holds the value, and forgets it when it is sent. */
export function PrivateField({ request, ...field }: Props) {
  const tr = useTr()
  const isMail = asksMailAuthCode(request)
  /** The Enter that ends a composition doesn't send the form. */
  const keepForm = (event: KeyboardEvent) =>
    event.key === 'Enter' && isComposingKey(event.nativeEvent) && event.preventDefault()
  return (
    <TextField
      {...field}
      type="password"
      label={tr('私密输入')}
      placeholder={tr(isMail ? '在这里输入邮箱授权码' : '在这里输入密码或验证码')}
      hint={tr(
        isMail ? '授权码由当前连接的宿主私密保存，不会出现在聊天记录里。' : '仅填入该网站，不进入聊天记录。',
      )}
      autoComplete="off"
      autoCapitalize="none"
      spellCheck={false}
      onKeyDown={keepForm}
    />
  )
}
