import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react'
import { isComposingKey } from '#ui/composingKey.ts'

const fields = 'input:not([type="checkbox"], [type="radio"], [readonly], :disabled)'

/** Enter leads to the next field that is still empty, and submits when there is none. */
function enterLeadsOn(event: KeyboardEvent<HTMLFormElement>) {
  if (event.key !== 'Enter' || isComposingKey(event.nativeEvent) || event.defaultPrevented) return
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
  /** Which field gets the focus when the form takes the place of another. */
  focus?: 'first' | 'empty'
  children: ReactNode
}

export function Form({ label, onSubmit, focus, children }: Props) {
  const form = useRef<HTMLFormElement>(null)
  useEffect(() => {
    if (!focus) return
    const inputs = [...form.current!.querySelectorAll<HTMLInputElement>(fields)]
    const empty = inputs.find(({ value }) => !value)
    ;((focus === 'empty' && empty) || inputs[0])?.focus()
  }, [focus])
  return (
    <form
      ref={form}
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
}
