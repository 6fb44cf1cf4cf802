import type { FormFormula, OaFieldKind } from '../../forms/formFields.ts'
import { type FieldDraft, mostRows } from './fieldDrafts.ts'

/** A way to compute with nothing chosen yet. */
export function newFormula(op: FormFormula['op']): FormFormula {
  switch (op) {
    case 'duration_minutes':
      return { op, start: '', end: '', breakStart: '12:00', breakEnd: '13:00' }
    case 'amount_uppercase':
      return { op, source: '' }
    case 'sum':
      return { op, sources: [] }
    case 'product':
      return { op, left: '', right: '' }
  }
}

/** What belonged to a kind is there again when that is chosen once more. */
export function withKind(draft: FieldDraft, kind: OaFieldKind): FieldDraft {
  const { fields = [], formula = newFormula('product'), maxItems = mostRows, minItems = 0 } = draft
  if (kind === 'computed') return { ...draft, kind, formula }
  if (kind === 'group') return { ...draft, kind, fields, minItems, maxItems }
  return { ...draft, kind }
}
