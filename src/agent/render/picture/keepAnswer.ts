import { saveToDevice } from '#files/phone/saveToDevice.ts'
import { shareFile } from '#files/phone/shareFile.ts'
import { tr } from '#i18n/locale.ts'
import { isNativeApp } from '#platform/native.ts'
import type { Answer } from './QaCard.tsx'

/** Makes a picture of an answer and its question, for the photo album or for others. */
export async function keepAnswer({ at, ...answer }: Omit<Answer, 'time'> & { at: number | undefined }) {
  const { renderQaCardPng } = await import('./renderQaCardPng.tsx')
  const png = await renderQaCardPng({ ...answer, time: formatQaCardTime(at) })
  const stamp = clock(at || Date.now())
    .slice(0, 19)
    .replaceAll(/[-:]/g, '')
    .replace('T', '-')
  await saveOrSharePng(png, `Pemberlo-${tr('问答')}-${stamp}.png`)
}

async function saveOrSharePng(png: Blob, name: string) {
  const source = { kind: 'blob' as const, blob: png }
  await (isNativeApp ? saveToDevice(source, { name, mediaType: png.type }) : shareFile(source, { name }))
}

const formatQaCardTime = (at: number | undefined) => (at ? clock(at).slice(0, 16).replace('T', ' ') : '')

/** The time here in the way of ISO 8601. */
const clock = (at: number) => new Date(at - new Date(at).getTimezoneOffset() * 60_000).toISOString()
