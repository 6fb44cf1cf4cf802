/** Whatever makes a sound: an audio element, or a message that is read aloud. */
interface Sounding {
  pause(): void
}

let current: Sounding | undefined
let claims = 0

function claim() {
  const own = ++claims
  return () => own === claims
}

/**
 * Takes the one place in the app from which sound comes; what sounded there is paused. The answer tells whether
 * nobody has claimed it since.
 */
export function claimAudioPlayer(player: Sounding): () => boolean {
  const before = current
  current = player
  const isCurrent = claim()
  if (before !== player) before?.pause()
  return isCurrent
}

export function releaseAudioPlayer(player: Sounding) {
  if (current === player) current = undefined
}

/** A claim before there is anything to play: a load that another tap has overtaken then doesn't start to sound. */
export const currentAudioClaim = (): (() => boolean) => claim()

/** Pauses what sounds and keeps what is still being loaded from starting. */
export function silenceCurrentAudio() {
  const before = current
  current = undefined
  claim()
  before?.pause()
}
