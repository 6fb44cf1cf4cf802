import { memo } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Section } from '#ui/kit/Section.tsx'
import type { OaApprovalType } from '../../approvalType.ts'
import { fieldKinds } from '../../forms/formFields.ts'
import { FormPart } from '../FormPart.tsx'
import { FieldEditor } from '../fields/FieldEditor.tsx'
import { FieldOptionsEditor } from '../fields/FieldOptionsEditor.tsx'
import { type FieldDraft, newFieldDraft } from '../form/fieldDrafts.ts'
import styles from './designer.module.css'
import { mostFields } from './typeDraft.ts'

type Fields = readonly FieldDraft[]

/** Gets the fields as they are and gives them as they should be. */
export type EditFields = (fields: Fields) => Fields

interface Common {
  edit: (edit: EditFields) => void
  types: readonly OaApprovalType[]
  /** The kind that is edited: its form can't link to it. */
  own: string | undefined
  isBusy: boolean
  /** The relay knows detail rows and computed fields. */
  formV2: boolean
}

/** The fields of a form. */
export function FormDesigner({ fields, ...common }: Common & { fields: Fields }) {
  const tr = useTr()
  const { edit, isBusy } = common
  return (
    <Section title={tr('表单字段')} note={`${fields.length}/${mostFields}`}>
      <div className={styles.cards}>
        {fields.map((field, at) => (
          <FieldCard
            key={field.id}
            {...common}
            field={field}
            at={at}
            siblings={field.kind === 'computed' ? fields : none}
          />
        ))}
        <Button
          icon="plus"
          wide
          disabled={isBusy || fields.length >= mostFields}
          onClick={() => edit((known) => [...known, newFieldDraft(known)])}
        >
          {tr('添加字段')}
        </Button>
      </div>
    </Section>
  )
}

const none: Fields = []

interface CardProps extends Common {
  field: FieldDraft
  at: number
  /** Only given where a formula refers to them, so that the other cards stay as they are while one is edited. */
  siblings: Fields
}

const FieldCard = memo(function FieldCard(props: CardProps) {
  const { field, at, siblings, edit, types, own, isBusy, formV2 } = props
  const tr = useTr()
  const change = (next: FieldDraft) =>
    edit((known) => known.map((other) => (other.id === field.id ? next : other)))
  return (
    <Card>
      <FormPart>
        <FieldEditor
          title={`${tr('字段')} ${at + 1}`}
          removeLabel={tr('删除字段')}
          field={field}
          kinds={fieldKinds}
          types={types.filter(({ id }) => id !== own)}
          disabled={isBusy}
          onChange={change}
          onRemove={() => edit((known) => known.filter(({ id }) => id !== field.id))}
        >
          <FieldOptionsEditor
            field={field}
            siblings={siblings}
            types={types}
            disabled={isBusy || !formV2}
            onChange={change}
          />
        </FieldEditor>
      </FormPart>
    </Card>
  )
})
