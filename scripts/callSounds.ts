import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { callVoiceList } from '../src/calls/ui/voices/callVoiceList.ts'
import { stillWorkingSound } from './sounds/stillWorking.ts'
import { waveFile } from './sounds/waveFile.ts'

/**
 * Makes what calls need to be heard before the speech service speaks: a sample of each voice, and the sound of somebody
 * who is still working. `npm run sounds` after a change of the voices; it takes `espeak-ng` and `lame` from `PATH`.
 */

const calls = join(import.meta.dirname, '../src/calls')
const samples = join(calls, 'ui/voices/clips')

const speakers = {
  female: { variants: ['f1', 'f2', 'f3', 'f4', 'f5'], pitch: 46 },
  male: { variants: ['m1', 'm2', 'm3', 'm4', 'm5', 'm6', 'm7', 'm8'], pitch: 26 },
}

/** Each voice sounds a little different, and always the same. */
function speak({ id, name, gender }: (typeof callVoiceList)[number]) {
  const { variants, pitch } = speakers[gender === 'male' ? 'male' : 'female']
  const [variant, height, speed] = createHash('sha256').update(id).digest()
  return execFileSync('espeak-ng', [
    '--stdout',
    ...['-v', `cmn-latn-pinyin+${variants[variant! % variants.length]}`],
    ...['-p', String(pitch + (height! % 24))],
    ...['-s', String(150 + (speed! % 32))],
    `你好，我是${name}`,
  ])
}

const encode = (wave: Buffer, file: string, ...quality: string[]) =>
  execFileSync('lame', ['--quiet', '-m', 'm', ...quality, '-', file], { input: wave })

rmSync(samples, { recursive: true, force: true })
mkdirSync(samples, { recursive: true })
for (const voice of callVoiceList)
  encode(speak(voice), join(samples, `${voice.id.replace(':', '-')}.mp3`), '-b', '16')
encode(
  waveFile(stillWorkingSound()),
  join(calls, 'audio/cues/stillWorking.mp3'),
  '-b',
  '48',
  '--tt',
  'Still working',
)
