import { useState } from 'react'
import { writtenDigits } from '#shared/text/numbers.ts'
import { TextField } from '#ui/kit/TextField.tsx'

interface Props {
  label: string
  value: number
  min: number
  max?: number
  step: number
  onChange: (value: number) => void
}

/** A number that keeps within its limits; what was typed beside them is put right when the field is left. */
export function NumberField({ label, value, min, max = Number.MAX_SAFE_INTEGER, step, onChange }: Props) {
  const [typed, setTyped] = useState<string>()
  const change = (text: string) => {
    setTyped(text)
    const number = Number(writtenDigits(text))
    if (!Number.isFinite(number)) return
    onChange(Math.min(max, Math.max(min, Math.round(number / step) * step)))
  }
  return (
    <TextField
      label={label}
      inputMode="decimal"
      value={typed ?? String(value)}
      onChange={change}
      onBlur={() => setTyped(undefined)}
    />
  )
}
