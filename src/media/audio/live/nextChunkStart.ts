/** Nothing can still be put in front of a chunk that ends so soon. */
const tooLateSeconds = 0.02

/** When the next chunk starts: where the last one ends, or after the lead once those before it have run dry. */
export const nextChunkStart = (now: number, scheduledEnd: number, lead = 0.15) =>
  scheduledEnd <= now + tooLateSeconds ? now + lead : scheduledEnd
