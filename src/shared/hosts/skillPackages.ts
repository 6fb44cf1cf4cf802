/*
 * Reads the list of skill packages from an untyped reply. Rows are judged one by one, so a bad row
 * is left out and the others remain, but a reply without a `packages` array yields nothing at all.
 */
import { fieldsOf, filledText, readRows, textOf } from '../records.ts'

export interface SkillPackage {
  id: string
  name: string
  description: string
  /** What the composer inserts when the package is picked. */
  insertText: string
  available: boolean
  scope: 'shared' | 'private'
  /** Also for reasons that this app doesn't know. */
  unavailableReason?: 'disabled' | 'login'
}

export interface SkillPackageList {
  errors: string[]
  packages: SkillPackage[]
}

function readSkillPackage(row: unknown): SkillPackage | undefined {
  const { available, description, id, insertText, name, scope, unavailableReason } = fieldsOf(row)
  // These three have no sensible substitute, so the row is given up. Description and scope fall
  // back to a default instead: null becomes an empty text and an unknown scope 'shared'.
  if (typeof id !== 'string' || typeof name !== 'string' || typeof insertText !== 'string') return
  if (typeof available !== 'boolean') return
  return {
    ...{ id, name, insertText, available },
    description: textOf(description),
    scope: scope === 'private' ? scope : 'shared',
    ...(!available && { unavailableReason: unavailableReason === 'login' ? 'login' : 'disabled' }),
  }
}

/** Nothing where the reply has no list. */
export function readSkillPackageList(reply: unknown): SkillPackageList | undefined {
  const { errors, packages } = fieldsOf(reply)
  // Lets callers tell "no list" from a list that is empty. Missing `errors` don't have this
  // effect.
  if (!Array.isArray(packages)) return
  return { errors: readRows(errors, filledText), packages: readRows(packages, readSkillPackage) }
}
