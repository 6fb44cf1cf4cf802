import { type Reader, ShapeError, text } from '../../core/shape.ts'

/** What every account may call with. */
const everybodys = ['6c3152b1-1d4f-4e49-ade3-09f447712fec', '6cc93520-3207-4f7a-bca9-2d560b9c306b']
const men = [
  '6cc93520-3207-4f7a-bca9-2d560b9c306b',
  '3e56c5c7-1399-4da6-8dcd-c0ce285cb3b1',
  '247a6c66-17bb-4b58-a342-50dc80afcb98',
]

/** What GET /v1/models says of calls: which voices are open besides, and which may see. */
export const callVoices = {
  video: true,
  vesso_extra_voices: [
    'b0e3b622-5070-4ed8-a591-70ff5842e3c8',
    '996db6df-6793-42a5-99c3-d9ec826e2424',
    '7c2e0dbb-dd09-4c0b-80ac-1b1bc5784238',
    'a471bd82-0469-4621-92b5-02bc9b50f957',
    '3e56c5c7-1399-4da6-8dcd-c0ce285cb3b1',
    '247a6c66-17bb-4b58-a342-50dc80afcb98',
  ],
  seed_video_voices: [
    'ICL_zh_male_fengfashaonian_tob',
    'ICL_zh_female_wenrounvsheng_tob',
    'zh_female_linjiaxiaomei_bigtts',
  ],
}

const own = 'vesso:'
const isOwnVoice = (voice: string) => voice.startsWith(own)

export const checkVoice: Reader<string> = (value, name) => {
  const voice = text(value, name)
  const isOpen = isOwnVoice(voice)
    ? [...everybodys, ...callVoices.vesso_extra_voices].includes(voice.slice(own.length))
    : /^[a-z]+(_[a-z]+)*_(fe)?male_[a-z]+_(tob|bigtts)$/i.test(voice)
  if (!isOpen) throw new ShapeError(`${name} ${voice} is not open to this account`)
  return voice
}

/** How high somebody speaks with it, in hertz. */
export const pitchOf = (voice: string) =>
  /_male_/.test(voice) || men.includes(voice.slice(own.length)) ? 118 : 205
