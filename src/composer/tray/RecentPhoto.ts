import { findRecentPhoto, markRecentPhotoSeen, type RecentPhotoOffer } from '#media/capture/recentPhoto.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'

const offeredMs = 8000

/** Offers the photo that was just taken, for as long as the tray is open and a few seconds at most. */
export class RecentPhoto extends Store<{ offer?: RecentPhotoOffer }> {
  #stopTimer = () => {}

  constructor(
    private readonly find: () => Promise<RecentPhotoOffer | undefined> = findRecentPhoto,
    private readonly clock: Clock = systemClock,
  ) {
    super({})
  }

  /** The tray has opened; the answer tells that it closes. */
  open = () => {
    let isOpen = true
    void this.find().then((offer) => {
      if (!offer) return
      if (!isOpen) return offer.item.release()
      this.change({ offer })
      this.#stopTimer = this.clock.after(offeredMs, this.drop)
    })
    return () => {
      isOpen = false
      this.drop()
    }
  }

  drop = () => {
    this.snapshot().offer?.item.release()
    this.#end()
  }

  /** The user wants it: whoever takes it releases it, and it isn't offered again. */
  take() {
    const { offer } = this.snapshot()
    if (offer) markRecentPhotoSeen(offer.key)
    this.#end()
    return offer?.item
  }

  #end() {
    this.#stopTimer()
    this.change({ offer: undefined })
  }
}
