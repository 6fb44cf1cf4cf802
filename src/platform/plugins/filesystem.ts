import { Capacitor } from '@capacitor/core'
import { nativePlugin } from '../native.ts'

/**
 * The app's folders: what the system may clear away, what the user sees in the phone's file manager, and the
 * app's own files. An iPhone shows DATA to its user, too; what nobody should see there lies in LIBRARY.
 */
type FolderName = 'CACHE' | 'DOCUMENTS' | 'DATA' | 'LIBRARY'

interface Place {
  directory: FolderName
  path: string
}

interface EntryInfo {
  type: 'file' | 'directory'
  size: number
  /** In milliseconds. */
  mtime?: number
}

/** The shell's file system. Contents cross the bridge as base64. */
interface FilesystemPlugin {
  writeFile(request: Place & { data: string; recursive?: boolean }): Promise<{ uri: string }>
  appendFile(request: Place & { data: string }): Promise<unknown>
  readFile(request: Place): Promise<{ data: unknown }>
  deleteFile(request: Place): Promise<unknown>
  mkdir(request: Place & { recursive: boolean }): Promise<unknown>
  rmdir(request: Place & { recursive: boolean }): Promise<unknown>
  readdir(request: Place): Promise<{ files: (EntryInfo & { name: string })[] }>
  stat(request: Place): Promise<EntryInfo>
  getUri(request: Place): Promise<{ uri: string }>
  rename(request: {
    from: string
    directory: FolderName
    to: string
    toDirectory: FolderName
  }): Promise<unknown>
}

interface FolderEntry {
  name: string
  isFolder: boolean
  size: number
  changedAt: number | undefined
}

/** One of the app's folders on the phone. Paths are relative to it. */
export interface PhoneFolder {
  /** Makes the file or replaces it, and makes the folders on the way to it. */
  write(path: string, base64: string): Promise<void>
  append(path: string, base64: string): Promise<void>
  /** The whole file as base64; `urlOf` is for larger ones. */
  read(path: string): Promise<unknown>
  remove(path: string): Promise<void>
  /** Makes the folders on the way to it as well. */
  makeFolder(path: string): Promise<void>
  /** With all that is in it. */
  removeFolder(path: string): Promise<void>
  removeEmptyFolder(path: string): Promise<void>
  /** Takes a file or folder to the same path in another of the app's folders. */
  move(path: string, to: FolderName): Promise<void>
  /** Gives a file another name, in the place of one that has it. */
  rename(path: string, name: string): Promise<void>
  list(path: string): Promise<FolderEntry[]>
  stat(path: string): Promise<Omit<FolderEntry, 'name'>>
  /** The "file:" address, as other plug-ins take it. */
  addressOf(path: string): Promise<string>
  /** An address that the page itself can load. */
  urlOf(path: string): Promise<string>
}

const described = ({ type, size, mtime }: EntryInfo) => ({
  isFolder: type === 'directory',
  size,
  changedAt: mtime,
})

export function phoneFolder(directory: FolderName): PhoneFolder | undefined {
  const plugin = nativePlugin<FilesystemPlugin>('Filesystem')
  if (!plugin) return undefined
  const at = (path: string) => ({ directory, path })
  const addressOf = async (path: string) => (await plugin.getUri(at(path))).uri
  return {
    async write(path, data) {
      await plugin.writeFile({ ...at(path), data, recursive: true })
    },
    async append(path, data) {
      await plugin.appendFile({ ...at(path), data })
    },
    read: async (path) => (await plugin.readFile(at(path))).data,
    async remove(path) {
      await plugin.deleteFile(at(path))
    },
    async makeFolder(path) {
      await plugin.mkdir({ ...at(path), recursive: true })
    },
    async removeFolder(path) {
      await plugin.rmdir({ ...at(path), recursive: true })
    },
    async removeEmptyFolder(path) {
      await plugin.rmdir({ ...at(path), recursive: false })
    },
    async move(path, toDirectory) {
      await plugin.rename({ from: path, directory, to: path, toDirectory })
    },
    async rename(path, name) {
      await plugin.rename({ from: path, directory, to: name, toDirectory: directory })
    },
    async list(path) {
      const { files } = await plugin.readdir(at(path))
      return files.map((file) => ({ name: file.name, ...described(file) }))
    },
    stat: async (path) => described(await plugin.stat(at(path))),
    addressOf,
    urlOf: async (path) => Capacitor.convertFileSrc(await addressOf(path)),
  }
}
