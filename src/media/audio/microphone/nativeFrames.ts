/** How many samples the audio thread keeps of a phone's own microphone: a second at 24 kHz. */
export const nativeFeedRing = 24_000
/** A frame may fill the ring but for the 150 ms by which it is played later, so that none comes too late. */
export const longestPlaceable = nativeFeedRing - 3600

/**
 * Whether a frame can be given its place in a recording. Its source is also sent to the audio thread, so it names
 * nothing that stands outside of it.
 */
export function isPlaceable(samples: unknown, frameOffset: number, generation: number, longest: number) {
  return (
    samples instanceof Float32Array &&
    samples.length > 0 &&
    samples.length <= longest &&
    Number.isSafeInteger(frameOffset) &&
    frameOffset >= 0 &&
    Number.isSafeInteger(frameOffset + samples.length) &&
    Number.isSafeInteger(generation) &&
    generation >= 0
  )
}
