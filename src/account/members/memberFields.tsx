import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { TextField } from '#ui/kit/TextField.tsx'
import { subAccountNoteLength } from './memberRecords.ts'

interface Props {
  label: string
  value: string
  onChange: (value: string) => void
  hint?: ReactNode
}

export function NoteField(props: Omit<Props, 'hint'>) {
  const tr = useTr()
  return (
    <TextField
      {...props}
      maxLength={subAccountNoteLength}
      placeholder={tr('例如:财务部 小王')}
      hint={tr('这个号给谁用的,最多 60 字;列表里可按备注搜索。')}
    />
  )
}

/** A password that is meant to be read: its owner gets it from whoever types it. */
export function NewPasswordField(props: Props) {
  const tr = useTr()
  return (
    <TextField
      {...props}
      placeholder={tr('至少 8 位')}
      autoComplete="off"
      autoCapitalize="off"
      autoCorrect="off"
      spellCheck={false}
    />
  )
}

/** A text, not a number field: half a number there would be none, and so no cap at all. */
export function CapField(props: Props) {
  const tr = useTr()
  return <TextField {...props} inputMode="decimal" autoComplete="off" placeholder={tr('留空 = 不限')} />
}
