import { withoutEnding } from '#shared/text/withoutEnding.ts'

const encode = encodeURIComponent

/** Where the relay answers about the user's own drive, or about the files of a group. */
export function drivePaths(conv?: string) {
  const root = conv === undefined ? '/app/drive' : `/app/drive/group/${encode(conv)}`
  return {
    root,
    file: (id: string) => `${root}/file/${encode(id)}`,
    folders: `${root}/folders`,
    folder: (id: string) => `${root}/${conv === undefined ? 'folders' : 'folder'}/${encode(id)}`,
  }
}

/** The address at which the relay hands out a file; only its own may do without encryption. */
export function signedAddress(url: unknown, relayBase: string | undefined) {
  if (typeof url !== 'string') return undefined
  const isRelays = relayBase !== undefined && url.startsWith(`${withoutEnding(relayBase, '/')}/`)
  return isRelays || url.startsWith('https://') ? url : undefined
}
