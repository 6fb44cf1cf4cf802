/*
 * Plays the saving and opening of media on the phone's own disk. Both ways to save end in keep,
 * which picks a free name, writes the file and returns a uri; open turns such a uri back into a
 * path and shows a sheet for the file. Options of the phone decide which methods exist and which
 * calls are refused.
 */
import { object, oneOf, text } from '../../../core/shape.ts'
import { fromBase64 } from '../bytes.ts'
import type { Phone, Subject } from '../Phone.ts'
import { method, type Plugin, Refusal } from '../plugin.ts'
import { nameAndSize } from './sharing.ts'

const nothing = object({})

/**
 * Photos and downloads of the phone. The page's address says what the phone is like: "saver=old" (a shell that
 * can't say what it does), "sdk=28", "files=off", "photos=denied", "device=iPad".
 */
export const saving: Subject = (phone) => {
  const info: Plugin = {
    info: method(nothing, () =>
      phone.platform === 'ios'
        ? { platform: 'ios', files: phone.option('files') !== 'off' }
        : { sdk: Number(phone.option('sdk') ?? 34) },
    ),
  }
  const saver: Plugin = {
    saveFromCache: method(
      object({ path: text, fileName: text, mediaType: text, collection: oneOf('album', 'downloads') }),
      async ({ path, fileName, mediaType, collection }) => {
        const file = phone.disk.file(path)
        if (!file) throw new Refusal(`No such file: ${path}`)
        // The name becomes the last part of a path in keep, so a slash of either kind would lead
        // into another folder.
        if (/[\\/]/.test(fileName)) throw new Refusal(`Not a file name: ${fileName}`)
        return keep(phone, file, fileName, mediaType, collection)
      },
    ),
    open: method(object({ uri: text, mediaType: text }), async ({ uri, mediaType }) => {
      // Undoes the uri that keep builds: the scheme and its slashes shrink to one slash, then the
      // escapes are decoded. The disk's own lookup goes first.
      const kept = phone.disk.pathOf(uri) ?? decodeURIComponent(uri.replace(/^[a-z]+:\/\//, '/'))
      const file = phone.disk.file(kept)
      if (!file || phone.option('viewer') === 'none') return { opened: false }
      // Not awaited, so the app hears that the file opened while the sheet still stands.
      void phone.ask({
        title: 'Opened in another app',
        lines: [nameAndSize(decodeURIComponent(uri), file), mediaType],
        ...(mediaType.startsWith('image/') && { picture: file }),
        buttons: ['Back to the app'],
      })
      return { opened: true }
    }),
    openSettings: method(nothing, () => {
      void phone.ask({ title: 'Settings of the app', buttons: ['Back to the app'] })
    }),
    ...(phone.platform === 'android' && {
      save: method(
        object({ base64: text, mediaType: text, fileName: text }),
        async ({ base64, mediaType, fileName }) => {
          // Without the option the phone counts as 34; 28 is refused and 29 passes.
          if (Number(phone.option('sdk') ?? 34) < 29) throw new Refusal('Requires Android 10')
          await keep(phone, new Blob([fromBase64(base64)]), fileName, mediaType, 'album')
        },
      ),
    }),
  }
  // An old shell lacks the info method altogether, so the app has to cope without it.
  return { MediaSaver: { ...(phone.option('saver') !== 'old' && info), ...saver } }
}

/** Puts a file where its owner finds it again, under a name that isn't taken. */
async function keep(
  phone: Phone,
  file: Blob,
  name: string,
  mediaType: string,
  collection: 'album' | 'downloads',
) {
  const isIos = phone.platform === 'ios'
  // Any value of the option blocks the album on iOS, and "denied" gives the code PHOTOS_DENIED.
  // Downloads aren't affected.
  if (isIos && collection === 'album' && phone.option('photos'))
    throw new Refusal('No access to the photos', `PHOTOS_${phone.option('photos')!.toUpperCase()}`)
  const folder = `/media/${collection === 'album' ? 'Pictures' : 'Download'}/Pemberlo`
  // Splits at the last dot: "a.tar.gz" gives "a.tar" and ".gz". A name such as ".env" counts as
  // all stem, because the stem needs at least one character.
  const [, stem = name, ending = ''] = /^(.+?)(\.[^.]*)?$/.exec(name) ?? []
  let displayName = name
  // Counts up until nothing stands at the path: a second "a.jpg" becomes "a (1).jpg", a third "a
  // (2).jpg".
  for (let copy = 1; phone.disk.get(`${folder}/${displayName}`); copy++)
    displayName = `${stem} (${copy})${ending}`
  await phone.disk.makeFolder(folder)
  await phone.disk.write(`${folder}/${displayName}`, file)
  return {
    displayName,
    uri: `content:/${`${folder}/${displayName}`.split('/').map(encodeURIComponent).join('/')}`,
    mediaType,
    ...(isIos
      ? { device: phone.option('device') ?? 'iPhone' }
      : { relativePath: folder.slice('/media/'.length) }),
  }
}
