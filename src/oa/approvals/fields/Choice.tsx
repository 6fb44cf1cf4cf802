import { Field } from '#ui/kit/Field.tsx'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'

interface Props<Value extends string> {
  label: string
  value: Value
  options: readonly { value: Value; label: string }[]
  /** What the first option says when nothing has to be chosen. */
  none?: string
  disabled: boolean
  onChange: (value: Value) => void
}

/** One of several, with the empty text for none. */
export function Choice<Value extends string>({ label, none, onChange, options, ...props }: Props<Value>) {
  return (
    <Field label={label}>
      <SelectSheet
        {...props}
        title={label}
        // What hangs on a choice goes with it, so the one that stands there is no news.
        onChange={(chosen) => chosen !== props.value && onChange(chosen)}
        options={none === undefined ? options : [{ value: '' as Value, label: none }, ...options]}
      />
    </Field>
  )
}
