/*
 * Picks the extra controls for a draft by its kind: a formula for a computed field, row limits and
 * columns for a detail group, nothing for the rest. A group's columns are drafts themselves,
 * edited with the same `FieldEditor`; a change to one goes up as a new `fields` array inside a new
 * group draft.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { OaApprovalType } from '../../approvalType.ts'
import { fieldKinds } from '../../forms/formFields.ts'
import { type FieldDraft, mostRows, newFieldDraft } from '../form/fieldDrafts.ts'
import { FieldEditor } from './FieldEditor.tsx'
import { FormulaEditor } from './FormulaEditor.tsx'
import styles from './fields.module.css'

/**
 * This limit disables the button for adding; a group that arrives with more columns still shows
 * them all.
 */
const mostChildren = 10
/**
 * A group within a group and a link within a group are both refused by `validateFieldDrafts`, so
 * neither is offered for a column.
 */
const childKinds = fieldKinds.filter((kind) => kind !== 'group' && kind !== 'link')

interface Props {
  field: FieldDraft
  /** All fields of its level. */
  siblings: readonly FieldDraft[]
  types: readonly OaApprovalType[]
  disabled: boolean
  onChange: (field: FieldDraft) => void
}

/** What only a computed field and a detail group have to be told. */
export function FieldOptionsEditor(props: Props) {
  const { kind } = props.field
  if (kind === 'computed') return <FormulaEditor {...props} />
  return kind === 'group' ? <GroupEditor {...props} /> : null
}

function GroupEditor({ field, types, disabled, onChange }: Props) {
  const tr = useTr()
  // The defaults fill the inputs without changing the draft. In the two row inputs, text that is
  // no number counts as 0, and so does an emptied input.
  const { fields = [], maxItems = mostRows, minItems = 0 } = field
  // A new column gets the highest `id` present plus one: beside 0 and 2 it is 3. A computed column
  // is given these columns as its siblings, so its formula can refer to its own row but not to
  // fields outside the group.
  const setFields = (next: readonly FieldDraft[]) => onChange({ ...field, fields: next })
  return (
    <>
      <div className={styles.pair}>
        <TextField
          label={tr('最少行数')}
          inputMode="numeric"
          value={String(minItems)}
          disabled={disabled}
          onChange={(text) => onChange({ ...field, minItems: Number(text) || 0 })}
        />
        <TextField
          label={tr('最多行数')}
          inputMode="numeric"
          value={String(maxItems)}
          disabled={disabled}
          onChange={(text) => onChange({ ...field, maxItems: Number(text) || 0 })}
        />
      </div>
      {fields.map((child, at) => {
        // Columns are matched by `id` because their keys may be blank or alike while they are
        // being typed.
        const change = (next: FieldDraft) =>
          setFields(fields.map((other) => (other.id === child.id ? next : other)))
        return (
          <FieldEditor
            key={child.id}
            title={`${tr('明细字段')} ${at + 1}`}
            removeLabel={`${tr('删除明细字段')} ${at + 1}`}
            field={child}
            kinds={childKinds}
            types={types}
            disabled={disabled}
            onChange={change}
            onRemove={() => setFields(fields.filter(({ id }) => id !== child.id))}
          >
            {child.kind === 'computed' && (
              <FormulaEditor field={child} siblings={fields} disabled={disabled} onChange={change} />
            )}
          </FieldEditor>
        )
      })}
      <Button
        icon="plus"
        wide
        disabled={disabled || fields.length >= mostChildren}
        onClick={() => setFields([...fields, newFieldDraft(fields)])}
      >
        {tr('添加明细字段')}
      </Button>
    </>
  )
}
