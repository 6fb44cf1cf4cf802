import { type ComponentProps, type MouseEvent, useState } from 'react'
import { announce } from '#ui/announce.ts'
import { Button } from '#ui/kit/Button.tsx'

type Props = Omit<ComponentProps<typeof Button>, 'children' | 'onClick' | 'onBlur'> & {
  label: string
  /** What it reads once it was pressed, and would act on the next press. */
  armedLabel: string
  onConfirm: () => void
}

/** Destroys something on its second press. */
export function ArmedButton({ label, armedLabel, onConfirm, kind = 'danger', ...button }: Props) {
  const [isArmed, setArmed] = useState(false)
  const press = ({ currentTarget }: MouseEvent<HTMLButtonElement>) => {
    // On an iPhone a tap doesn't, and the button would never hear that somebody went on.
    currentTarget.focus({ preventScroll: true })
    setArmed(!isArmed)
    if (isArmed) onConfirm()
    // Whoever heard nothing would press once more.
    else announce(`${label} · ${armedLabel}`)
  }
  return (
    <Button {...button} kind={isArmed ? 'danger' : kind} onBlur={() => setArmed(false)} onClick={press}>
      {isArmed ? armedLabel : label}
    </Button>
  )
}
