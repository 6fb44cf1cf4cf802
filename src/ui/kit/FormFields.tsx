import { createContext, type MouseEvent, type ReactNode, useContext } from 'react'
import { isEditableElement } from '../editable.ts'
import styles from './FormFields.module.css'

const FormWaits = createContext(false)

/** Whether the form around was sent and has no answer yet. */
export const useFormWaits = () => useContext(FormWaits)

interface Props {
  /** Nothing can be changed meanwhile. Text fields aren't disabled, which would take the keyboard away. */
  waits: boolean
  className?: string
  children: ReactNode
}

export function FormFields({ waits, className = '', children }: Props) {
  const stopTaps = (event: MouseEvent) => {
    if (!waits || (event.target instanceof Element && isEditableElement(event.target))) return
    event.preventDefault()
    event.stopPropagation()
  }
  return (
    <FormWaits value={waits}>
      <fieldset
        className={`${styles.fields} ${className}`}
        aria-busy={waits || undefined}
        onClickCapture={stopTaps}
      >
        {children}
      </fieldset>
    </FormWaits>
  )
}
