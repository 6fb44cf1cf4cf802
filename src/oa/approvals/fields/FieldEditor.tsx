/*
 * Shows the controls for one field draft and keeps no state of its own: each edit hands the parent
 * a whole new draft through `onChange`, and the parent passes it back as `field`. Name, key, kind
 * and the required mark are there for all kinds; links and selects get one more control here, and
 * what other kinds need comes in as `children`. Text is passed on as typed, since trimming and
 * splitting wait until `toWireField`.
 */
import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { pasteChoices } from '#ui/pasteChoices.ts'
import type { OaApprovalType } from '../../approvalType.ts'
import type { OaFieldKind } from '../../forms/formFields.ts'
import { withKind } from '../form/fieldChanges.ts'
import type { FieldDraft } from '../form/fieldDrafts.ts'
import { fieldKindLabels } from '../form/fieldKindLabels.ts'
import { Choice } from './Choice.tsx'
import styles from './fields.module.css'

interface Props {
  title: string
  /**
   * Names the icon button for removal; `GroupEditor` puts a number in it, so that the buttons of
   * several fields can be told apart.
   */
  removeLabel: string
  field: FieldDraft
  /**
   * The menu offers these in this order. A detail group passes a shorter list than there are
   * kinds, without groups and links.
   */
  kinds: readonly OaFieldKind[]
  /** What a link may lead to. */
  types: readonly OaApprovalType[]
  disabled: boolean
  /**
   * The new draft is a copy with one thing changed, so it keeps its `id`, by which `GroupEditor`
   * finds the one to replace.
   */
  onChange: (field: FieldDraft) => void
  onRemove: () => void
  /** What only some kinds have. */
  children: ReactNode
}

/** One field of a form that is being designed, be it the form's own or one of a detail row. */
export function FieldEditor(props: Props) {
  const { title, removeLabel, field, kinds, types, disabled, onChange, onRemove, children } = props
  const tr = useTr()
  const labels = fieldKindLabels(tr)
  // Choosing none for a link stores an empty `linkType`, which `toWireField` leaves out. The
  // choices of a select stay one text while they are typed: cut up at once, "甲、" would lose its
  // separator before the next choice could follow.
  return (
    <div className={styles.field}>
      <div className={styles.head}>
        <h3 className={styles.title}>{title}</h3>
        <IconButton icon="trash" tone="dim" label={removeLabel} disabled={disabled} onClick={onRemove} />
      </div>
      <div className={styles.pair}>
        <TextField
          label={tr('显示名')}
          value={field.label}
          disabled={disabled}
          onChange={(label) => onChange({ ...field, label })}
        />
        <TextField
          label={tr('字段标识 key')}
          value={field.key}
          disabled={disabled}
          autoCapitalize="off"
          autoCorrect="off"
          spellCheck={false}
          onChange={(key) => onChange({ ...field, key })}
        />
      </div>
      <Choice
        label={tr('字段类型')}
        value={field.kind}
        options={kinds.map((kind) => ({ value: kind, label: labels[kind] }))}
        disabled={disabled}
        onChange={(kind) => onChange(withKind(field, kind))}
      />
      {field.kind === 'link' && (
        <Choice
          label={tr('关联申请类型')}
          none={tr('请选择')}
          value={field.linkType ?? ''}
          options={types.map(({ id, name }) => ({ value: id, label: name }))}
          disabled={disabled}
          onChange={(linkType) => onChange({ ...field, linkType })}
        />
      )}
      {field.kind === 'select' && (
        <TextField
          label={tr('选项,顿号分隔')}
          labelHidden
          placeholder={tr('选项,顿号分隔')}
          onPaste={pasteChoices('、')}
          value={field.optionsText}
          disabled={disabled}
          onChange={(optionsText) => onChange({ ...field, optionsText })}
        />
      )}
      {children}
      <Checkbox
        checked={field.required}
        disabled={disabled}
        onChange={(required) => onChange({ ...field, required })}
      >
        {tr('必填')}
      </Checkbox>
    </div>
  )
}
