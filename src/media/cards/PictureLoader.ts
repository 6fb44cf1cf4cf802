/** A picture that lies elsewhere. Whoever hands it in fetches it, and keeps and releases its address. */
export interface PictureLoader {
  /** Tells it from other pictures. */
  key: string
  /** Its address, where it has been fetched before: such a picture shows at once. */
  known?: () => string | undefined
  /** Its address, or nothing when it can't be had. */
  load: () => Promise<string | undefined>
  /** Whether it can be had, but not be drawn. */
  isHuge?: () => boolean
  /** Drops an address that shows nothing; without this the picture isn't fetched a second time. */
  forget?: () => void
  /** Tells when one that failed may be had again, as after an outage; the answer ends that. */
  onChance?: (retry: () => void) => () => void
}
