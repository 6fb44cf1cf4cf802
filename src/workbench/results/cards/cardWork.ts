import type { SaverKey } from '../../records/fields.ts'

export interface CardWork {
  /** The one who made the result works on it. */
  creatorLive: boolean
  /** Others who work on it or were asked to. */
  extraSavers: readonly SaverKey[]
  /** Those of them who are at work. */
  liveExtraSavers: readonly SaverKey[]
}

/** Who has to do with a result at the moment. */
export function cardWork(
  createdBy: SaverKey,
  working: readonly SaverKey[],
  mentioned: readonly SaverKey[],
): CardWork {
  const extraSavers = [...new Set([...working, ...mentioned])].filter((saver) => saver !== createdBy)
  return {
    creatorLive: working.includes(createdBy),
    extraSavers,
    liveExtraSavers: extraSavers.filter((saver) => working.includes(saver)),
  }
}
