import type { SignedInVisit } from '../../core/endpoint.ts'
import { type Reader, ShapeError } from '../../core/shape.ts'

type Given = Record<string, unknown>

/** One of the questions or orders that share an address, with fields of its own. */
interface Choice {
  read: Reader<unknown>
  answer(visit: SignedInVisit, given: never): unknown
}

export const choice = <Fields>(
  read: Reader<Fields>,
  answer: (visit: SignedInVisit, given: Fields) => unknown,
): Choice => ({ read, answer })

/** Answers by the field that names the choice; without one it is "". */
export function choose(
  visit: SignedInVisit,
  given: Given,
  field: 'op' | 'view',
  choices: Record<string, Choice>,
) {
  const { [field]: name = '', ...fields } = given
  const chosen = typeof name === 'string' && Object.hasOwn(choices, name) ? choices[name] : undefined
  if (!chosen) throw new ShapeError('Invalid operation')
  return chosen.answer(visit, chosen.read(fields, field === 'op' ? 'body' : 'query') as never)
}
