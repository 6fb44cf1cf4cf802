/*
 * Shows files that an assistant has produced. The video and the spoken report are only named: a
 * tool result carries a path in the home folder, and nothing is written here. The archive is
 * really made, from a picture on the computer, and announced by a line of text instead of a tool
 * result.
 */
import { zipSync } from 'fflate'
import { filesOf } from '../../computer/files.ts'
import type { Turn } from '../turn.ts'
import type { Demo } from './demo.ts'

async function makeVideo(turn: Turn) {
  const path = filesOf(turn.assistant.computer).inHome('Videos/门店走廊.mp4')
  await turn.use({
    name: 'generate_video',
    input: { prompt: turn.text('一条走廊，灯在闪', 'A corridor whose lamp flickers') },
    takesMs: 2500,
    result: {
      content: path,
      details: { kind: 'media', mediaType: 'video', path, name: '门店走廊.mp4' },
    },
  })
  await turn.say(
    turn.text('视频做好了，点一下就传到手机上播放。', 'Here is the video. Tap it to play it on the phone.'),
  )
}

async function readOut(turn: Turn) {
  const path = filesOf(turn.assistant.computer).inHome('Music/周报朗读.mp3')
  await turn.use({
    name: 'text_to_speech',
    input: { text: turn.text('周报', 'The weekly report') },
    result: { content: path, details: { kind: 'file', path } },
  })
  await turn.say(turn.text('周报读好了，可以路上听。', 'I read the report aloud; you can listen on the way.'))
}

async function packPictures(turn: Turn) {
  const files = filesOf(turn.assistant.computer)
  const path = files.inHome('Pictures/hills.zip')
  // Reads the picture first, so it has to exist on the computer. The archive holds this one file,
  // at its top level.
  const content = Buffer.from(zipSync({ 'hills.png': files.read(files.inHome('Pictures/hills.png')) }))
  // Written before anything is said, so the file is there once the path appears in the
  // conversation. Another run writes to the same path.
  files.write(path, content)
  await turn.say(turn.text('图片打包好了：', 'The pictures are packed:'))
  // The size is that of the archive, not of the picture: 2048 bytes read as 2.0 KB.
  await turn.say(`\n\n**MEDIA: ${path}** (${(content.length / 1024).toFixed(1)} KB)`)
}

export const mediaDemos: readonly Demo[] = [
  {
    words: /视频|video/i,
    zh: ['视频', '做一段视频'],
    en: ['video', 'a video that was made'],
    play: makeVideo,
  },
  {
    words: /声音|录音|音频|\bsound|\baudio/i,
    zh: ['声音', '读一份周报'],
    en: ['sound', 'a report read aloud'],
    play: readOut,
  },
  {
    words: /打包|\bzip\b/i,
    zh: ['打包', '把图片打成一个包'],
    en: ['zip', 'pictures in one package'],
    play: packPictures,
  },
]
