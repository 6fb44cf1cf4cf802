/*
 * Renders one field of an approval form by its kind, whether it stands in the form itself or in a
 * detail row. An optional row decides where values are read from and written to; the typed and
 * chosen inputs share that logic through one hook, while computed fields only show results. The
 * form is the single source of the values: an entry goes to it as text and comes back through the
 * store.
 */
import { useTr } from '#i18n/locale.ts'
import { writtenDigits } from '#shared/text/numbers.ts'
import { signedNumberMode } from '#ui/keyboard/signedNumberMode.ts'
import { Field } from '#ui/kit/Field.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { DatePickerSheet } from '#ui/wheels/DatePickerSheet.tsx'
import { rmbUppercase } from '../../forms/capitals.ts'
import { formValue } from '../../forms/computedFields.ts'
import { formFieldText } from '../form/formDisplay.ts'
import { type ApprovalFormView, isAmount } from './ApprovalForm.ts'
import { AttachmentsField } from './AttachmentsField.tsx'
import { slotOf } from './entries.ts'
import type { FormFieldProps } from './formFieldProps.ts'
import styles from './submit.module.css'

/** The fields and values among which a field stands. */
function levelOf({ rows, values }: ApprovalFormView, { form, row }: FormFieldProps) {
  // Without a row the level is the form's own fields and values. With one it is the group's fields
  // and that row's cells, so a formula in a row looks up its neighbours in the same row. A row
  // that is no longer there gives an empty level.
  const { fields } = form.type
  if (!row) return { fields, values }
  return {
    fields: fields.find(({ key }) => key === row.group)?.fields ?? [],
    values: rows.get(row.group)?.find(({ id }) => id === row.id)?.cells ?? {},
  }
}

/**
 * Anything but a string counts as empty, so the inputs always get a text.
 */
function textIn(view: ApprovalFormView, props: FormFieldProps, key = props.field.key) {
  const value = formValue(levelOf(view, props).values, key)
  return typeof value === 'string' ? value : ''
}

/** When something begins that ends with this field. */
function startIn(view: ApprovalFormView, props: FormFieldProps) {
  // If a duration runs from "from" to "to", the field "to" gets the text of "from", where its date
  // picker then opens. A field that ends no duration gets undefined.
  for (const { formula } of levelOf(view, props).fields)
    if (formula?.op === 'duration_minutes' && formula.end === props.field.key)
      return textIn(view, props, formula.start)
}

function useEntry(props: FormFieldProps) {
  const { field, form, row } = props
  const value = useStore(form, (view) => textIn(view, props))
  const disabled = useStore(form, (view) => view.isSubmitting)
  const isMissing = useStore(form, ({ gap }) => gap?.slot === slotOf(field.key, row))
  const enter = (text: string) => {
    // Keeps the entries unchanged during submission, even if an input still reports a change.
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
      hint={!row && isAmount(field) && rmbUppercase(writtenDigits(value))}
    />
  )
}

/**
 * Select fields get an extra first option with an empty value, by which a choice can be undone.
 * Date fields can be cleared only when they aren't required.
 */
function ChosenField(props: FormFieldProps) {
  const { kind, label, options = [], required } = props.field
  const tr = useTr()
  const { disabled, enter, isMissing, value } = useEntry(props)
  const start = useStore(props.form, (view) => startIn(view, props))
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
          opensAt={start}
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
    // Computed rows are stored by position and not by id, so the id is turned into an index first:
    // with ids 1 and 3, row 3 is at index 1. An unknown row gives -1, which finds no cells and so
    // shows no value.
    const at = rows.get(row.group)?.findIndex(({ id }) => id === row.id) ?? -1
    const cells = computed.rows.get(row.group)?.[at]
    return cells && formValue(cells, field.key)
  })
  // A problem takes the place of the value. Without either, a dash is shown.
  const problem = useStore(form, ({ computed }) => computed.problems.get(slotOf(field.key, row)))
  return (
    <Field label={field.label}>
      <output className={problem ? styles.problem : styles.computed}>
        {problem ?? (formFieldText({ ...field, value }, tr) || '—')}
      </output>
    </Field>
  )
}

/** A field that a detail row may hold as well as the form itself. */
export function SimpleField(props: FormFieldProps) {
  // Kinds not named here, such as number, fall through to the typed input.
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
