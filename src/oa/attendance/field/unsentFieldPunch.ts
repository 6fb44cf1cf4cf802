import { ValueStore } from '#platform/ValueStore.ts'
import { filledText, isRecord, readRows } from '#shared/records.ts'
import type { PunchKind } from '../rules/receipt.ts'

/** A punch away from the office whose photos aren't sent yet: the phone may end the app, be it for its camera. */
export interface UnsentFieldPunch {
  /** The working day. */
  day: string
  kind: PunchKind
  trip: string
  photos: readonly { file: Blob; id?: string }[]
}

function readPhoto(value: unknown) {
  if (!isRecord(value) || !(value.file instanceof Blob)) return undefined
  const id = filledText(value.id)
  return { file: value.file, ...(id && { id }) }
}

function readUnsent(value: unknown): UnsentFieldPunch | undefined {
  if (!isRecord(value)) return undefined
  const [day, photos] = [filledText(value.day), readRows(value.photos, readPhoto)]
  if (!day || photos.length === 0) return undefined
  return { day, kind: value.kind === 'out' ? 'out' : 'in', trip: filledText(value.trip) ?? '', photos }
}

const startOf = (account: string) => JSON.stringify(account)

/** `key` tells the relay and the organisation. */
export const unsentKeyOf = (account: string, key: string) => startOf(account) + key

export const unsentFieldPunches = new ValueStore('tovra-field-punches', 'punches', readUnsent)

export const forgetUnsentFieldPunches = (account: string) => unsentFieldPunches.deleteAll(startOf(account))
