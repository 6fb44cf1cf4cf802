import type { KeyboardEvent, ReactNode } from 'react'

const fields = 'input:not([type="checkbox"], [type="radio"], [readonly], :disabled)'

/** Enter leads to the next field that is still empty, and submits when there is none. */
function enterLeadsOn(event: KeyboardEvent<HTMLFormElement>) {
  if (event.key !== 'Enter' || event.nativeEvent.isComposing || event.defaultPrevented) return
  const inputs = [...event.currentTarget.querySelectorAll<HTMLInputElement>(fields)]
  const at = inputs.indexOf(event.target as HTMLInputElement)
  const next = at >= 0 ? inputs.slice(at + 1).find((input) => !input.value) : undefined
  if (!next) return
  event.preventDefault()
  next.focus()
}

interface Props {
  /** Names the form for assistive technology. */
  label: string
  onSubmit: () => void
  children: ReactNode
}

export const Form = ({ label, onSubmit, children }: Props) => (
  <form
    aria-label={label}
    noValidate
    onKeyDown={enterLeadsOn}
    onSubmit={(event) => {
      event.preventDefault()
      onSubmit()
    }}
  >
    {children}
  </form>
)
