/** How a computed field of a form comes about; the names are keys of other fields. */
export type FormFormula =
  | { op: 'amount_uppercase'; source: string }
  /** With a group, the column is summed over the group's rows. */
  | { op: 'sum'; sources: readonly string[]; group?: string }
  | { op: 'product'; left: string; right: string }
  | { op: 'duration_minutes'; start: string; end: string; breakStart?: string; breakEnd?: string }

export const fieldKinds = [
  'text',
  'number',
  'date',
  'datetime',
  'select',
  'image',
  'file',
  'link',
  'group',
  'computed',
] as const

export type OaFieldKind = (typeof fieldKinds)[number]

/** A field of an approval's form. What only newer apps know of it stays in it as it came. */
export interface OaFormField {
  key: string
  label: string
  kind: OaFieldKind
  required: boolean
  /** Of a single choice. */
  options?: readonly string[]
  /** The kind of approval that may be linked. */
  linkType?: string
  /** What each row of a detail group holds. */
  fields?: readonly OaFormField[]
  minItems?: number
  maxItems?: number
  formula?: FormFormula
}

interface FormField {
  kind: string
  formula?: FormFormula
}

export const isNumericField = ({ kind, formula }: FormField) =>
  kind === 'number' || (kind === 'computed' && formula !== undefined && formula.op !== 'amount_uppercase')

export const isDateField = ({ kind }: FormField) => kind === 'date' || kind === 'datetime'

/** The fields of the same level that a formula reads as numbers. */
export function formulaSources(formula: FormFormula): readonly string[] {
  switch (formula.op) {
    case 'amount_uppercase':
      return [formula.source]
    case 'sum':
      return formula.group ? [] : formula.sources
    case 'product':
      return [formula.left, formula.right]
    default:
      return []
  }
}
