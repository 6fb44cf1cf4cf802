import { type DBSchema, openDB } from 'idb'
import type { Platform } from './Phone.ts'

type Entry = { folder: true; changedAt: number } | { folder?: undefined; bytes: Blob; changedAt: number }

interface DiskSchema extends DBSchema {
  folders: { key: string; value: number }
  /**
   * A file is kept in the pieces in which it was written, so that nothing is copied when it grows. They are no blobs,
   * which a private window of Safari can't keep.
   */
  pieces: { key: [path: string, piece: number]; value: { bytes: ArrayBuffer; changedAt: number } }
}

export type FolderName = 'CACHE' | 'DOCUMENTS' | 'DATA' | 'LIBRARY'

const roots: Record<Platform, Record<FolderName, string>> = {
  android: {
    CACHE: '/data/user/0/org.example.pemberlo/cache',
    DATA: '/data/user/0/org.example.pemberlo/files',
    DOCUMENTS: '/storage/emulated/0/Documents',
    LIBRARY: '/data/user/0/org.example.pemberlo/files',
  },
  ios: {
    CACHE: '/var/mobile/Containers/Data/Application/5F2B8C1E-0A6D-4F8E-9C0B-3D1E7A24B690/Library/Caches',
    DATA: '/var/mobile/Containers/Data/Application/5F2B8C1E-0A6D-4F8E-9C0B-3D1E7A24B690/Documents',
    DOCUMENTS: '/var/mobile/Containers/Data/Application/5F2B8C1E-0A6D-4F8E-9C0B-3D1E7A24B690/Documents',
    LIBRARY: '/var/mobile/Containers/Data/Application/5F2B8C1E-0A6D-4F8E-9C0B-3D1E7A24B690/Library',
  },
}

const piecesOf = (path: string) => IDBKeyRange.bound([path, 0], [path, Number.MAX_SAFE_INTEGER])

/** The phone's files, by absolute path. They outlive the page as those of a phone do. */
export class Disk {
  readonly #entries = new Map<string, Entry>()
  readonly #pieces = new Map<string, number>()
  readonly #database = openDB<DiskSchema>('played-phone-disk', 1, {
    upgrade(database) {
      database.createObjectStore('folders')
      database.createObjectStore('pieces')
    },
  })
  readonly ready = this.#load()

  constructor(private readonly platform: Platform) {}

  async #load() {
    const database = await this.#database
    for (const path of await database.getAllKeys('folders')) {
      this.#entries.set(path, { folder: true, changedAt: (await database.get('folders', path)) ?? 0 })
    }
    const [keys, pieces] = await Promise.all([database.getAllKeys('pieces'), database.getAll('pieces')])
    for (const [at, [path, piece]] of keys.entries()) {
      const entry = this.#entries.get(path)
      const { bytes, changedAt } = pieces[at]!
      this.#entries.set(path, {
        bytes: new Blob([entry?.folder ? '' : (entry?.bytes ?? ''), bytes]),
        changedAt,
      })
      this.#pieces.set(path, piece + 1)
    }
  }

  /** The absolute path of something in one of the app's folders; undefined when it leads out of it. */
  within(folder: FolderName, path: string): string | undefined {
    const steps = path.split('/').filter((step) => step && step !== '.')
    return steps.includes('..') ? undefined : [roots[this.platform][folder], ...steps].join('/')
  }

  addressOf = (path: string) => `file://${path.split('/').map(encodeURIComponent).join('/')}`

  /** The path behind a "file:" address. */
  pathOf(address: string): string | undefined {
    return address.startsWith('file:///') ? decodeURIComponent(address.slice('file://'.length)) : undefined
  }

  get = (path: string) => this.#entries.get(path)

  file(path: string): Blob | undefined {
    const entry = this.#entries.get(path)
    return entry?.folder ? undefined : entry?.bytes
  }

  hasFolder = (path: string) =>
    Object.values(roots[this.platform]).includes(path) || this.#entries.get(path)?.folder === true

  /** The names and entries of what lies directly in a folder. */
  list(folder: string) {
    return [...this.#entries].flatMap(([path, entry]) =>
      parentOf(path) === folder ? [{ name: path.slice(folder.length + 1), path, entry }] : [],
    )
  }

  async makeFolder(path: string) {
    for (let step = path; !this.hasFolder(step); step = parentOf(step)) {
      const changedAt = Date.now()
      this.#entries.set(step, { folder: true, changedAt })
      await (await this.#database).put('folders', changedAt, step)
    }
  }

  async write(path: string, bytes: Blob) {
    await this.remove(path)
    await this.append(path, bytes)
  }

  async append(path: string, bytes: Blob) {
    const changedAt = Date.now()
    const piece = this.#pieces.get(path) ?? 0
    this.#pieces.set(path, piece + 1)
    this.#entries.set(path, { bytes: new Blob([this.file(path) ?? '', bytes]), changedAt })
    const kept = { bytes: await bytes.arrayBuffer(), changedAt }
    await (await this.#database).put('pieces', kept, [path, piece])
  }

  /** Moves a file, or a folder with all that is in it. */
  async move(from: string, to: string) {
    const moved = [...this.#entries].filter(([path]) => path === from || path.startsWith(`${from}/`))
    for (const [path, entry] of moved) {
      const target = to + path.slice(from.length)
      if (entry.folder) await this.makeFolder(target)
      else await this.write(target, entry.bytes)
    }
    await this.remove(from)
  }

  /** Removes a file, or a folder with all that is in it. */
  async remove(path: string) {
    const database = await this.#database
    for (const other of [...this.#entries.keys()]) {
      if (other !== path && !other.startsWith(`${path}/`)) continue
      this.#entries.delete(other)
      this.#pieces.delete(other)
      await database.delete('folders', other)
      await database.delete('pieces', piecesOf(other))
    }
  }
}

export const parentOf = (path: string) => path.slice(0, path.lastIndexOf('/'))
