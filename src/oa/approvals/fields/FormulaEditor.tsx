/*
 * Edits the formula of a computed field. `FormulaEditor` picks the operation and works out which
 * other fields may be referred to; `Inputs` then shows the controls that fit the operation.
 * Formulas point to fields by key, whereas drafts are told apart by `id`. Whatever is chosen comes
 * back through `set`, which puts a complete formula into a new draft, so nothing is kept in
 * between.
 */
import { useTr } from '#i18n/locale.ts'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { Field } from '#ui/kit/Field.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { type FormFormula, isDateField, isNumericField } from '../../forms/formFields.ts'
import { newFormula } from '../form/fieldChanges.ts'
import type { FieldDraft } from '../form/fieldDrafts.ts'
import { formulaOps } from '../form/fieldKindLabels.ts'
import { Choice } from './Choice.tsx'
import styles from './fields.module.css'

interface Props {
  field: FieldDraft
  /** All fields of its level. */
  siblings: readonly FieldDraft[]
  disabled: boolean
  onChange: (field: FieldDraft) => void
}

/** Fields that have a key already, with the keys as they are saved. */
const referable = (fields: readonly FieldDraft[]) =>
  fields.flatMap((field) => {
    // `toWireField` trims keys when it saves, so a formula that held "price " would point to a
    // field saved as "price".
    const key = field.key.trim()
    // An empty array makes `flatMap` drop the field: without a key there is nothing a formula
    // could store.
    return key ? { ...field, key } : []
  })

/** How a computed field comes about. */
export function FormulaEditor({ field, siblings, disabled, onChange }: Props) {
  const tr = useTr()
  // The product shown for a draft without a formula is not in the draft until something is changed
  // here.
  const { formula = newFormula('product') } = field
  const set = (next: FormFormula) => onChange({ ...field, formula: next })
  const labels = formulaOps(tr)
  // The menu follows the order in which `formulaOps` lists its keys; `Object.keys` gives plain
  // strings, hence the cast.
  const ops = (Object.keys(labels) as FormFormula['op'][]).map((op) => ({ value: op, label: labels[op] }))
  // The field itself is left out, since a formula that refers to its own result is a circle. The
  // comparison is by `id`, as keys may still be alike.
  const others = referable(siblings.filter(({ id }) => id !== field.id))
  return (
    <>
      <Choice
        label={tr('计算方式')}
        value={formula.op}
        options={ops}
        disabled={disabled}
        onChange={(op) => set(newFormula(op))}
      />
      <Inputs formula={formula} others={others} disabled={disabled} set={set} />
    </>
  )
}

/**
 * The type parameter lets a component take the formula of one operation, while `set` accepts any.
 */
interface InputsProps<Formula extends FormFormula = FormFormula> {
  formula: Formula
  others: readonly FieldDraft[]
  disabled: boolean
  set: (formula: FormFormula) => void
}

/**
 * `formula` is kept apart from `props` so that, once the switch has narrowed it, it can be passed
 * on with its narrower type.
 */
function Inputs({ formula, ...props }: InputsProps) {
  const tr = useTr()
  const { disabled, others, set } = props
  const numbers = { none: tr('请选择'), options: optionsOf(others.filter(isNumericField)), disabled }
  switch (formula.op) {
    case 'duration_minutes':
      return <DurationInputs {...props} formula={formula} />
    case 'sum':
      return <SumInputs {...props} formula={formula} />
    case 'amount_uppercase':
      return (
        <Choice
          {...numbers}
          label={tr('金额来源')}
          value={formula.source}
          onChange={(source) => set({ ...formula, source })}
        />
      )
    case 'product':
      return (
        <div className={styles.pair}>
          <Choice
            {...numbers}
            label={tr('被乘数')}
            value={formula.left}
            onChange={(left) => set({ ...formula, left })}
          />
          <Choice
            {...numbers}
            label={tr('乘数')}
            value={formula.right}
            onChange={(right) => set({ ...formula, right })}
          />
        </div>
      )
  }
}

/**
 * A label may still be blank, so the key stands in for it. The fields given here have been through
 * `referable`, so no option has an empty value, which stays free to mean none.
 */
const optionsOf = (fields: readonly FieldDraft[]) =>
  fields.map(({ key, label }) => ({ value: key, label: label || key }))

function DurationInputs({
  disabled,
  formula,
  others,
  set,
}: InputsProps<Extract<FormFormula, { op: 'duration_minutes' }>>) {
  const tr = useTr()
  const dates = { none: tr('请选择'), options: optionsOf(others.filter(isDateField)), disabled }
  const { breakEnd = '', breakStart = '', end, op, start } = formula
  // The formula is built anew so that the break can vanish from it. With 12:00 to 13:00, clearing
  // the end leaves '12:00' and ''; clearing the start as well leaves out both properties.
  const setBreak = (from: string, to: string) =>
    set({ op, start, end, ...((from || to) && { breakStart: from, breakEnd: to }) })
  return (
    <div className={styles.pair}>
      <Choice
        {...dates}
        label={tr('开始时间')}
        value={start}
        onChange={(key) => set({ ...formula, start: key })}
      />
      <Choice
        {...dates}
        label={tr('结束时间')}
        value={end}
        onChange={(key) => set({ ...formula, end: key })}
      />
      <TextField
        label={tr('休息开始(可选)')}
        placeholder="12:00"
        value={breakStart}
        disabled={disabled}
        onChange={(time) => setBreak(time, breakEnd)}
      />
      <TextField
        label={tr('休息结束(可选)')}
        placeholder="13:00"
        value={breakEnd}
        disabled={disabled}
        onChange={(time) => setBreak(breakStart, time)}
      />
    </div>
  )
}

function SumInputs({ disabled, formula, others, set }: InputsProps<Extract<FormFormula, { op: 'sum' }>>) {
  const tr = useTr()
  // An empty `group` means that plain fields are summed. Switching between groups or to plain
  // fields empties `sources`, because the keys chosen before belong to another level.
  const { group = '', op, sources } = formula
  const groups = others.filter(({ kind }) => kind === 'group')
  // If no group has the stored key any longer, say because it was renamed, there are no columns to
  // choose from.
  const columns = groups.find(({ key }) => key === group)?.fields ?? []
  return (
    <>
      <Choice
        label={tr('从明细组合计(可选)')}
        none={tr('改选普通字段')}
        value={group}
        options={optionsOf(groups)}
        disabled={disabled}
        onChange={(key) => set({ op, sources: [], ...(key && { group: key }) })}
      />
      {group ? (
        <Choice
          label={tr('明细数字字段')}
          none={tr('请选择')}
          value={sources[0] ?? ''}
          options={optionsOf(referable(columns).filter(isNumericField))}
          disabled={disabled}
          onChange={(key) => set({ ...formula, sources: key ? [key] : [] })}
        />
      ) : (
        <Field label={tr('对以下字段求和')}>
          {others.filter(isNumericField).map(({ id, key, label }) => (
            <Checkbox
              key={id}
              checked={sources.includes(key)}
              disabled={disabled}
              onChange={(isChosen) => {
                // The key is taken out before it may be added again, so it can't be there twice.
                // Ticking c with a and b chosen gives a, b, c; unticking a then gives b, c.
                const rest = sources.filter((source) => source !== key)
                set({ op, sources: isChosen ? [...rest, key] : rest })
              }}
            >
              {label || key}
            </Checkbox>
          ))}
        </Field>
      )}
    </>
  )
}
