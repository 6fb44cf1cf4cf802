import { sampleRate } from './waveFile.ts'

/** It begins again after 4.2 s, while its end still sounds. */
const seconds = 6.6

const notes = [
  { at: 0, pitch: 392 },
  { at: 0.7, pitch: 493.9 },
  { at: 1.4, pitch: 587.3 },
  { at: 2.8, pitch: 440 },
]

/** A struck bar of wood: quickly there, then slowly gone, its overtones first. */
function strike(pitch: number, time: number) {
  const tone = (multiple: number, loud: number, lasting: number) =>
    loud * Math.exp(-time / lasting) * Math.sin(2 * Math.PI * pitch * multiple * time)
  return Math.min(1, time / 0.006) * (tone(1, 0.3, 0.8) + tone(2, 0.05, 0.4) + tone(4, 0.04, 0.08))
}

export const stillWorkingSound = () =>
  Float32Array.from({ length: seconds * sampleRate }, (_, sample) => {
    const now = sample / sampleRate
    const sound = notes.reduce((sum, { at, pitch }) => sum + (now > at ? strike(pitch, now - at) : 0), 0)
    return sound * Math.min(1, (seconds - now) / 0.5)
  })
