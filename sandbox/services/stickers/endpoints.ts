/*
 * Serves the sticker catalogue, which a whole world shares, and the favourites of each account. A
 * phone sends the version it knows and gets the packs only if theirs differs; the stickers of a
 * pack are fetched separately, page by page. Favourites are file ids, and the event pushed about
 * them carries none, only the news that the list should be fetched again.
 */
import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { anyText, digits, object, optional, ShapeError, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { relayFilesOf } from '../files/relayFiles.ts'
import { catalogueOf, favouritesOf } from './state.ts'

const pageSize = 30

const tellFavourites = (world: World, account: Account) =>
  world.relay.push(account, { t: 'im', event: 'favs' })

export const stickerEndpoints: Endpoints = {
  /** The packs, unless the phone has this version of them; with `pack` a page of its stickers. */
  'GET /app/im/stickers': signedIn(
    { query: object({ v: optional(anyText), pack: optional(text), offset: optional(digits) }) },
    ({ query, say, world }) => {
      const { packs, version } = catalogueOf(world)
      const { offset, pack: id, v } = query
      // Exactly one of the two must be given: with both or neither, the two tests are equal and
      // the query is refused.
      if ((id === undefined) === (v === undefined)) throw new ShapeError('query needs either v or pack')
      if (id === undefined) {
        if (v === String(version)) return { unchanged: true }
        const rows = packs.map(({ id, name, stickers }) => ({
          id,
          name,
          count: stickers.length,
          cover: stickers[0]?.file ?? '',
        }))
        return { version, packs: rows }
      }
      const pack = packs.find((pack) => String(pack.id) === id)
      if (!pack) throw new Decline(404, say('表情包不存在', 'No such pack'))
      // Without an offset the first page is returned. In a pack of 64, offset 60 gives the last 4
      // stickers, and 90 gives an empty list.
      const from = Number(offset ?? 0)
      return { stickers: pack.stickers.slice(from, from + pageSize) }
    },
  ),

  'GET /app/im/favs': signedIn({}, ({ account }) => ({
    favs: favouritesOf(account).files.map((file) => ({ file })),
  })),

  'POST /app/im/favs': signedIn({ body: object({ fileId: text }) }, ({ account, body, say, world }) => {
    const favourites = favouritesOf(account)
    if (!relayFilesOf(world).find(body.fileId)) throw new Decline(404, say('文件不存在', 'No such file'))
    // A file that is already kept stays at its place in the list, and no event is pushed.
    if (favourites.files.includes(body.fileId)) return { added: false }
    favourites.files = [body.fileId, ...favourites.files]
    tellFavourites(world, account)
    return { added: true }
  }),

  'POST /app/im/favs/delete': signedIn({ body: object({ fileId: text }) }, ({ account, body, world }) => {
    const favourites = favouritesOf(account)
    // Deleting a file that isn't in the list changes nothing, but the event still goes out.
    favourites.files = favourites.files.filter((file) => file !== body.fileId)
    tellFavourites(world, account)
  }),
}
