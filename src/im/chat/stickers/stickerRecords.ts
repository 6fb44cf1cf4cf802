/*
 * Turns lists of unknown shape into packs, stickers and favourite files. The readers share one row
 * filter, so an odd row is left out instead of failing the whole list.
 */
import { filledText, idOf, isRecord } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'

export interface StickerPack {
  id: string
  name: string
  /** How many stickers it has. */
  count: number
  /** The picture of its tab, by its file. */
  cover: string
}

export interface StickerItem {
  id: string
  /** What is sent. */
  file: string
  /** A smaller picture of it. */
  thumb?: string
}

/**
 * What isn't an array gives an empty list. The `|| []` lets flatMap drop rows that are no records
 * and rows that `read` refuses, so [null, pack] gives one pack.
 */
const rowsOf = <Row>(list: unknown, read: (row: Record<string, unknown>) => Row | undefined): Row[] =>
  Array.isArray(list) ? list.flatMap((row) => (isRecord(row) && read(row)) || []) : []

export const readPacks = (list: unknown): StickerPack[] =>
  rowsOf(list, ({ id, name, count, cover }) => {
    const known = idOf(id)
    return known === undefined
      ? undefined
      : {
          id: known,
          name: givenName(name) ?? '',
          count: typeof count === 'number' ? count : 0,
          cover: filledText(cover) ?? '',
        }
  })

export const readStickers = (list: unknown): StickerItem[] =>
  rowsOf(list, ({ id, file, thumb }) => {
    // An id of 0 passes the check below, as it has become the text '0' by then.
    const [known, source, small] = [idOf(id), filledText(file), filledText(thumb)]
    return known && source ? { id: known, file: source, ...(small && { thumb: small }) } : undefined
  })

/** The files of kept stickers, each once. */
export const readFavourites = (list: unknown): string[] => [
  ...new Set(rowsOf(list, ({ file }) => filledText(file))),
]

export const favouriteItem = (file: string): StickerItem => ({ id: `fav:${file}`, file, thumb: file })
