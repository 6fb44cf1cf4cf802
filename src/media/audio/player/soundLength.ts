/** Further than any recording goes: the player then stands at its end and knows how long it is. */
const beyondTheEnd = 1e7
const measureLimitMs = 2000

/** A recording made in a browser doesn't say how long it is; only its end tells. Then the player knows it. */
export async function findLength(audio: HTMLAudioElement, isWanted = () => true) {
  if (audio.readyState === 0) await happened(audio, 'loadedmetadata')
  if (Number.isFinite(audio.duration) || !isWanted()) return
  audio.currentTime = beyondTheEnd
  await happened(audio, 'timeupdate')
  audio.currentTime = 0
}

/** In seconds; no number where this device can't tell. Nothing of it is unpacked. */
export async function soundLength(address: string) {
  const audio = Object.assign(new Audio(), { preload: 'metadata', src: address })
  await findLength(audio)
  const { duration } = audio
  audio.removeAttribute('src')
  return duration
}

/** Settles with the event, or when it doesn't come: then the recording plays without what it would have told. */
const happened = (audio: HTMLAudioElement, event: string) =>
  new Promise<unknown>((resolve) => {
    const timer = setTimeout(resolve, measureLimitMs)
    const settle = () => {
      clearTimeout(timer)
      resolve(undefined)
    }
    for (const name of [event, 'error']) audio.addEventListener(name, settle, { once: true })
  })
