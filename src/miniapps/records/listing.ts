import { definedFields } from '#shared/definedFields.ts'
import { finiteNumber, givenText, isRecord, readRows } from '#shared/records.ts'
import { invalidResponse } from './MiniAppError.ts'

/** How an app wants to be held and how large it draws itself. */
export interface MiniAppLayout {
  orientation?: 'portrait' | 'landscape' | 'auto'
  canvas?: { shortSide: number; longSide: number }
  /** What links to the app say of it. */
  share?: { title?: string; description?: string }
}

/** An app as the directory lists it. */
export interface MiniAppListing extends MiniAppLayout {
  id: string
  name: string
  favorite: boolean
  /** An app that isn't can be opened too: the launch tells why it won't run. */
  available: boolean
  description?: string
  iconUrl?: string
  versionId?: string
  revision?: number
  /** "banned", or any other word of the relay's. */
  reviewStatus?: string
}

export interface MiniAppPage {
  apps: MiniAppListing[]
  nextCursor?: string
}

export function readLayout({ orientation, canvas, share }: Record<string, unknown>): MiniAppLayout {
  const { shortSide, longSide } = isRecord(canvas) ? canvas : {}
  return definedFields({
    orientation: (['portrait', 'landscape', 'auto'] as const).find((known) => known === orientation),
    canvas:
      typeof shortSide === 'number' && typeof longSide === 'number' ? { shortSide, longSide } : undefined,
    share: isRecord(share)
      ? definedFields({ title: givenText(share.title), description: givenText(share.description) })
      : undefined,
  })
}

export const readOptionalFacts = (row: Record<string, unknown>) => ({
  ...definedFields({
    description: givenText(row.description),
    iconUrl: givenText(row.iconUrl),
    versionId: givenText(row.versionId),
    revision: finiteNumber(row.revision),
    reviewStatus: givenText(row.reviewStatus),
  }),
  ...readLayout(row),
})

export function readListing(row: unknown): MiniAppListing | undefined {
  if (!isRecord(row)) return undefined
  const { id, name, favorite, available } = row
  if (typeof id !== 'string' || typeof name !== 'string') return undefined
  return { id, name, favorite: favorite === true, available: available !== false, ...readOptionalFacts(row) }
}

/** A page of the directory, without the rows that can't be read. */
export function validateMiniAppDirectory(reply: unknown): MiniAppPage {
  if (!isRecord(reply) || !Array.isArray(reply.apps)) throw invalidResponse('Invalid miniapp directory')
  const { apps, nextCursor } = reply
  return { apps: readRows(apps, readListing), ...(typeof nextCursor === 'string' && { nextCursor }) }
}
