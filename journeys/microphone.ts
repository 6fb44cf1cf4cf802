import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import config from '../playwright.config.ts'
import { soundOf, soundRate } from '../sandbox/services/calls/sound.ts'

const pitch = 205

/**
 * Lets somebody speak into the browser's microphone, over and over, with a pause after the words:
 * `test.use({ launchOptions: hearing('你好', { pause: 3 }) })`. Without it a browser hears short beeps.
 */
export function hearing(words: string, { pause = 3 } = {}) {
  const sound = soundOf(words, pitch)
  const samples = Int16Array.from([...sound, ...new Float32Array(pause * soundRate)], (x) => x * 32_767)
  const file = join(mkdtempSync(join(tmpdir(), 'microphone-')), 'words.wav')
  writeFileSync(file, wave(Buffer.from(samples.buffer)))
  const { launchOptions } = config.use!
  return {
    ...launchOptions,
    args: [...(launchOptions?.args ?? []), `--use-file-for-fake-audio-capture=${file}`],
  }
}

function wave(sound: Buffer) {
  const header = Buffer.alloc(44)
  header.write('RIFF', 0)
  header.writeUInt32LE(36 + sound.length, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(soundRate, 24)
  header.writeUInt32LE(soundRate * 2, 28)
  header.writeUInt16LE(2, 32)
  header.writeUInt16LE(16, 34)
  header.write('data', 36)
  header.writeUInt32LE(sound.length, 40)
  return Buffer.concat([header, sound])
}
