/*
 * Builds pets and keeps a list of them for each account. The sheet is drawn once, when the pet is
 * made, and stays in memory with it.
 */
import { createHash } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import type { Color } from '../../core/png.ts'
import { stateOf } from '../../core/stateOf.ts'
import { petSheet } from './drawing.ts'

export interface Pet {
  id: string
  name: string
  sourceDeviceName?: string
  sheet: Buffer
  revision: string
}

export const makePet = (id: string, name: string, color: Color, sourceDeviceName?: string): Pet => {
  const sheet = petSheet(color)
  // The revision is a hash of the picture alone, so two pets of the same colour share one even if
  // their names differ.
  return { id, name, sourceDeviceName, sheet, revision: createHash('sha256').update(sheet).digest('hex') }
}

/** What somebody has made on their computers. */
export const petsOf = stateOf((account: Account) =>
  account.name === 'demo' ? [makePet('pet-momo', '墨墨', [122, 148, 214], '书房的电脑')] : [],
)
