import { extensionOf } from './paths.ts'

type Types = Readonly<Record<string, string>>

const pictures: Types = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.bmp': 'image/bmp',
}

const sounds: Types = {
  '.mp3': 'audio/mpeg',
  '.m4a': 'audio/mp4',
  '.m4b': 'audio/mp4',
  '.3ga': 'audio/mp4',
  '.aac': 'audio/aac',
  '.wav': 'audio/wav',
  '.wave': 'audio/wav',
  '.ogg': 'audio/ogg',
  '.oga': 'audio/ogg',
  '.opus': 'audio/ogg; codecs=opus',
  '.weba': 'audio/webm',
  '.flac': 'audio/flac',
  '.aiff': 'audio/aiff',
  '.aif': 'audio/aiff',
  '.aifc': 'audio/aiff',
  '.caf': 'audio/x-caf',
  '.amr': 'audio/amr',
  '.wma': 'audio/x-ms-wma',
  '.mka': 'audio/x-matroska',
}

/** What phones take among their photos. */
const albumItems: Types = {
  ...pictures,
  '.heic': 'image/heic',
  '.heif': 'image/heif',
  '.mp4': 'video/mp4',
  '.m4v': 'video/x-m4v',
  '.mov': 'video/quicktime',
  '.webm': 'video/webm',
  '.3gp': 'video/3gpp',
  '.mkv': 'video/x-matroska',
}

const namesEndingIn = (types: Types) =>
  new RegExp(`(?:${Object.keys(types).join('|').replaceAll('.', '\\.')})$`, 'i')

/** Names of files that chats show as pictures, videos and sounds. */
export const imageExtPattern = namesEndingIn(pictures)
export const videoExtPattern = /\.(?:mp4|m4v|mov|webm)$/i
export const audioNamePattern = namesEndingIn(sounds)

export const imageMimeOf = (name: string) => pictures[extensionOf(name)] ?? 'image/png'

/** Empty for what isn't the name of a sound. */
export const audioMimeOf = (name: string) => sounds[extensionOf(name)] ?? ''

/** The part before any parameters, in small letters. */
const bareMediaType = (mediaType = '') => mediaType.split(';', 1)[0]!.trim().toLowerCase()

/** The extension that says what a file is: ".hidden" and "name." have none. */
export function savedExtension(path: string) {
  const name = path.split(/[/\\]/).at(-1)!
  return /^.+\.[^.]+$/s.test(name) ? extensionOf(name) : ''
}

export const mimeForSave = (name: string, mediaType?: string) =>
  albumItems[savedExtension(name)] ?? (bareMediaType(mediaType) || 'application/octet-stream')

const unknownToIos = new Set(['.webp', '.bmp', '.webm', '.3gp', '.mkv'])

/** Whether a phone keeps the file among its photos: its extension decides, without one its media type. */
export function belongsInAlbum(name: string, mediaType: string | undefined, platform: 'ios' | 'android') {
  const extension = savedExtension(name)
  const known = Object.entries(albumItems).filter(
    ([ending]) => platform === 'android' || !unknownToIos.has(ending),
  )
  return extension
    ? known.some(([ending]) => ending === extension)
    : known.some(([, type]) => type === bareMediaType(mediaType))
}
