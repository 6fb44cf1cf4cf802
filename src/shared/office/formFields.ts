/** How a computed field of a form comes about; the names are keys of other fields. */
export type FormFormula =
  | { op: 'amount_uppercase'; source: string }
  /** With a group, the column is summed over the group's rows. */
  | { op: 'sum'; sources: readonly string[]; group?: string }
  | { op: 'product'; left: string; right: string }
  | { op: 'duration_minutes'; start: string; end: string; breakStart?: string; breakEnd?: string }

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
