/*
 * Makes one Stickers for each Messaging when first asked, joined to its clock, sign-in and relay
 * events, and returns the same one afterwards.
 */
import { keyValue } from '#platform/keyValue.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import type { Messaging } from '../../data/Messaging.ts'
import { Stickers } from './Stickers.ts'

/**
 * Held weakly, so an entry doesn't keep its Messaging alive.
 */
const stickerCatalogCache = new WeakMap<Messaging, Stickers>()

/** The stickers of one sign-in. */
export function stickersFor(messaging: Messaging): Stickers {
  const known = stickerCatalogCache.get(messaging)
  if (known) return known
  const { signIn, surroundings } = messaging
  const stickers = new Stickers({
    clock: surroundings.clock,
    signIn,
    store: keyValue,
    follow(hear) {
      const stopEvents = signIn.ctl.onIm(({ event }) => {
        if (event === 'stickers' || event === 'favs') hear(event)
      })
      // Calling without an event name tells a link that is up from news about stickers or
      // favourites.
      const stopStatus = signIn.ctl.onImStatus((status) => isLinked(status) && hear())
      return () => {
        stopEvents()
        stopStatus()
      }
    },
  })
  stickerCatalogCache.set(messaging, stickers)
  return stickers
}
