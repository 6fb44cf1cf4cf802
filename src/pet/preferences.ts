import type { KeyValueStore } from '#platform/keyValue.ts'
import { definedFields } from '#shared/definedFields.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, finiteNumber, isNumberBetween, isRecord, readRows } from '#shared/records.ts'
import { currentPetId, defaultPetId, petLayoutName } from './pets.ts'

/** Where the pet stands: how far it is from the left and from the top of the room that it has, 0 to 1. */
export interface PetPosition {
  x: number
  y: number
}

export interface PetPreferences {
  enabled: boolean
  /** None is the standard size. */
  size?: 'small' | 'large'
  selectedId: string
  position?: PetPosition
  /** The position counts in the room that a drag has, which is wider where the navigation stands at a side. */
  positionSpace?: 'viewport'
}

/** A pet that the user made on a computer. */
export interface PetResource {
  id: string
  name: string
  /** The SHA-256 of its sheet. */
  revision: string
  layout: typeof petLayoutName
  bytes: number
  mimeType: string
  sourceDeviceName?: string
}

export const petSheetMaxBytes = 24 * 1024 * 1024

const mostResources = 64

export const petPreferencesKey = (scope: string) => `tovra.mobile-pet.v1:${scope}`
export const petResourcesKey = (scope: string) => `tovra.mobile-pets.v1:${scope}`

const fraction = (value: unknown) => {
  const number = finiteNumber(value)
  return number === undefined ? undefined : Math.min(1, Math.max(0, number))
}

function readPosition(value: unknown): PetPosition | undefined {
  if (!isRecord(value)) return
  const [x, y] = [fraction(value.x), fraction(value.y)]
  return x === undefined || y === undefined ? undefined : { x, y }
}

export function readPetPreferences(store: KeyValueStore, scope: string): PetPreferences {
  const stored = parseJson(store.get(petPreferencesKey(scope)) ?? '')
  const { enabled, position, positionSpace, selectedId, size } = isRecord(stored) ? stored : {}
  const storedId = filledText(selectedId)
  const preferences = definedFields({
    enabled: enabled !== false,
    size: size === 'small' || size === 'large' ? size : undefined,
    selectedId: storedId === undefined ? defaultPetId : currentPetId(storedId),
    position: readPosition(position),
    positionSpace: positionSpace === 'viewport' ? positionSpace : undefined,
  })
  if (storedId !== undefined && storedId !== preferences.selectedId)
    writePetPreferences(store, scope, preferences)
  return preferences
}

export const writePetPreferences = (store: KeyValueStore, scope: string, preferences: PetPreferences) =>
  store.set(petPreferencesKey(scope), JSON.stringify(preferences))

function readResource(row: unknown): PetResource | undefined {
  if (!isRecord(row)) return
  const { bytes, id, layout, mimeType, name, revision, sourceDeviceName } = row
  if (typeof id !== 'string' || typeof name !== 'string' || layout !== petLayoutName) return
  if (typeof revision !== 'string' || !/^[0-9a-f]{64}$/.test(revision)) return
  if (!isNumberBetween(bytes, Number.MIN_VALUE, petSheetMaxBytes)) return
  if (mimeType !== 'image/png' && mimeType !== 'image/webp') return
  return definedFields({
    id,
    name,
    revision,
    layout: petLayoutName,
    bytes,
    mimeType,
    sourceDeviceName: filledText(sourceDeviceName),
  })
}

export const validPetResources = (rows: unknown): PetResource[] =>
  readRows(rows, readResource).slice(0, mostResources)
