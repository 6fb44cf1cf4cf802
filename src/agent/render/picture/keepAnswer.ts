import { saveToDevice } from '#files/phone/saveToDevice.ts'
import { shareFile } from '#files/phone/shareFile.ts'
import { tr } from '#i18n/locale.ts'
import { isNativeApp } from '#platform/native.ts'
import type { Answer } from './AnswerPicture.tsx'

/** Makes a picture of an answer and its question, for the photo album or for others. */
export async function keepAnswer({ at, ...answer }: Omit<Answer, 'time'> & { at: number | undefined }) {
  const { drawAnswer } = await import('./drawAnswer.tsx')
  const png = await drawAnswer({ ...answer, time: at ? clock(at).slice(0, 16).replace('T', ' ') : '' })
  const stamp = clock(at || Date.now())
    .slice(0, 19)
    .replaceAll(/[-:]/g, '')
    .replace('T', '-')
  const name = `Pemberlo-${tr('问答')}-${stamp}.png`
  const source = { kind: 'blob' as const, blob: png }
  await (isNativeApp ? saveToDevice(source, { name, mediaType: png.type }) : shareFile(source, { name }))
}

/** The time here in the way of ISO 8601. */
const clock = (at: number) => new Date(at - new Date(at).getTimezoneOffset() * 60_000).toISOString()
