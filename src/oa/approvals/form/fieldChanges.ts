import type { FormFormula, OaFieldKind } from '#shared/office/formFields.ts'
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

/** What belonged to another kind is only replaced where the new one has its own. */
export function withKind(draft: FieldDraft, kind: OaFieldKind): FieldDraft {
  if (kind === 'computed') return { ...draft, kind, formula: newFormula('product') }
  if (kind === 'group') return { ...draft, kind, fields: [], minItems: 0, maxItems: mostRows }
  return { ...draft, kind }
}
