import { isBlank } from '#shared/text/whitespace.ts'
import type { OaFormField } from '../../forms/formFields.ts'

/** A field of a form while it is being designed. What belongs to another kind may be left over. */
export interface FieldDraft extends Omit<OaFormField, 'fields'> {
  /** Tells it from the others of its level while its key is still being typed. */
  id: number
  /** The choices as they are typed, with "、" between them; `options` has them as they are saved. */
  optionsText: string
  fields?: readonly FieldDraft[]
  /** As it came: as long as its kind stays, so does what only newer apps know of it. */
  stored?: OaFormField
}

export const mostRows = 20

export function toFieldDraft(stored: OaFormField, at: number): FieldDraft {
  const { fields, ...field } = stored
  return {
    ...field,
    id: at,
    optionsText: (field.options ?? []).join('、'),
    ...(fields && { fields: fields.map(toFieldDraft) }),
    stored,
  }
}

export const newFieldDraft = (others: readonly FieldDraft[]): FieldDraft => ({
  id: Math.max(-1, ...others.map(({ id }) => id)) + 1,
  key: '',
  label: '',
  kind: 'text',
  required: false,
  optionsText: '',
})

/** Commas are part of the choices where they were before: "5,000 元以下". */
export function optionsOf({ options = [], optionsText }: FieldDraft): readonly string[] {
  if (optionsText === options.join('、')) return options
  const between = options.some((option) => /[,，]/.test(option)) ? '、' : /[、,，]/
  return optionsText
    .split(between)
    .filter((option) => !isBlank(option))
    .map((option) => option.trim())
}

function ownTraits(draft: FieldDraft): Partial<OaFormField> {
  const { fields = [], formula, kind, linkType, maxItems = mostRows, minItems = 0 } = draft
  switch (kind) {
    case 'link':
      return linkType ? { linkType } : {}
    case 'select':
      return { options: optionsOf(draft) }
    case 'group':
      return { fields: fields.map(toWireField), minItems, maxItems }
    case 'computed':
      return formula ? { formula } : {}
    default:
      return {}
  }
}

/** The field as it is saved, with nothing that another kind has left over. */
export const toWireField = (draft: FieldDraft): OaFormField => ({
  ...(draft.stored?.kind === draft.kind && draft.stored),
  key: draft.key.trim(),
  label: draft.label.trim(),
  kind: draft.kind,
  required: draft.required,
  ...ownTraits(draft),
})
