/*
 * Draws the password box for notes, with a button that shows or hides what is typed. The parent
 * owns the text; only the visibility is kept here, and it starts hidden at each mount.
 */
import { useState } from 'react'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useNotebookTr } from '../notebookTr.ts'

interface Props {
  value: string
  onChange: (value: string) => void
  placeholder: string
  /** What the phone's keeper of passwords may offer. */
  offers: 'current-password' | 'new-password'
}

/**
 * Capitalizing and spell checking are off, as one altered letter makes another password.
 */
export function PasswordField({ value, onChange, placeholder, offers }: Props) {
  const tr = useNotebookTr()
  const [isShown, setShown] = useState(false)
  return (
    <TextField
      label={tr('笔记密码')}
      labelHidden
      type={isShown ? 'text' : 'password'}
      autoComplete={offers}
      autoCapitalize="none"
      spellCheck={false}
      placeholder={placeholder}
      value={value}
      onChange={onChange}
      after={
        <IconButton
          icon={isShown ? 'eyeOff' : 'eye'}
          label={tr(isShown ? '隐藏密码' : '显示密码')}
          onClick={() => setShown(!isShown)}
        />
      }
    />
  )
}
