import { useTr } from '#i18n/locale.ts'
import { signedNumberMode } from '#ui/keyboard/signedNumberMode.ts'
import { Field } from '#ui/kit/Field.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { DatePickerSheet } from '#ui/wheels/DatePickerSheet.tsx'
import { rmbUppercase } from '../../forms/capitals.ts'
import { formValue } from '../../forms/computedFields.ts'
import { isEmptyFormValue } from '../../forms/decimals.ts'
import { formFieldText } from '../form/formDisplay.ts'
import { type ApprovalFormView, isAmount } from './ApprovalForm.ts'
import { AttachmentsField } from './AttachmentsField.tsx'
import { slotOf } from './entries.ts'
import { type FormFieldProps, isLocked } from './formFieldProps.ts'
import styles from './submit.module.css'

const textIn = (view: ApprovalFormView, { field, row }: FormFieldProps) => {
  const level = row ? view.rows.get(row.group)?.find(({ id }) => id === row.id)?.cells : view.values
  const value = formValue(level ?? {}, field.key)
  return typeof value === 'string' ? value : ''
}

function useEntry(props: FormFieldProps) {
  const { field, form, row } = props
  const value = useStore(form, (view) => textIn(view, props))
  const disabled = useStore(form, (view) => isLocked(view, row !== undefined))
  const isMissing = useStore(form, ({ gap }) => gap === slotOf(field.key, row)) && isEmptyFormValue(value)
  const enter = (text: string) => {
    if (disabled) return
    if (row) form.setCell(row.group, row.id, field.key, text)
    else form.setText(field.key, text)
  }
  return { value, disabled, isMissing, enter }
}

function TypedField(props: FormFieldProps) {
  const { field, row } = props
  const { disabled, enter, isMissing, value } = useEntry(props)
  return (
    <TextField
      label={field.label}
      required={field.required}
      value={value}
      readOnly={disabled}
      aria-invalid={isMissing || undefined}
      inputMode={field.kind === 'number' ? signedNumberMode : undefined}
      autoComplete="off"
      onChange={enter}
      hint={!row && isAmount(field) && rmbUppercase(value)}
    />
  )
}

function ChosenField(props: FormFieldProps) {
  const { kind, label, options = [], required } = props.field
  const tr = useTr()
  const { disabled, enter, isMissing, value } = useEntry(props)
  const className = isMissing ? styles.missing : undefined
  return (
    <Field label={label} required={required}>
      {kind === 'select' ? (
        <SelectSheet
          title={label}
          value={value}
          disabled={disabled}
          className={className}
          options={[
            { value: '', label: tr('请选择') },
            ...options.map((option) => ({ value: option, label: option })),
          ]}
          onChange={enter}
        />
      ) : (
        <DatePickerSheet
          title={label}
          value={value}
          withTime={kind === 'datetime'}
          disabled={disabled}
          clearable={!required}
          className={className}
          onChange={enter}
        />
      )}
    </Field>
  )
}

function ComputedField({ field, form, row }: FormFieldProps) {
  const tr = useTr()
  const value = useStore(form, ({ computed, rows }) => {
    if (!row) return computed.values && formValue(computed.values, field.key)
    const at = rows.get(row.group)?.findIndex(({ id }) => id === row.id) ?? -1
    const cells = computed.rows.get(row.group)?.[at]
    return cells && formValue(cells, field.key)
  })
  return (
    <Field label={field.label}>
      <output className={styles.computed}>{formFieldText({ ...field, value }, tr) || '—'}</output>
    </Field>
  )
}

/** A field that a detail row may hold as well as the form itself. */
export function SimpleField(props: FormFieldProps) {
  switch (props.field.kind) {
    case 'select':
    case 'date':
    case 'datetime':
      return <ChosenField {...props} />
    case 'image':
    case 'file':
      return <AttachmentsField {...props} />
    case 'computed':
      return <ComputedField {...props} />
    default:
      return <TypedField {...props} />
  }
}
