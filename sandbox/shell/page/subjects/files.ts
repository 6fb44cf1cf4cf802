/*
 * Answers the Filesystem calls with the phone's disk. Each request names a folder and a path below
 * it, and `pathOf` makes one disk path of the two before anything is read or written. Contents
 * travel as base64 in both directions. Missing or conflicting entries end in a Refusal with a
 * code, while a path that leaves its folder is a ShapeError. `existingFile` goes another way and
 * turns a file's address into its path.
 */
import { anyText, flag, object, oneOf, optional, type Reader, ShapeError, text } from '../../../core/shape.ts'
import { fromBase64, toBase64 } from '../bytes.ts'
import { parentOf } from '../Disk.ts'
import type { Phone, Subject } from '../Phone.ts'
import { method, Refusal } from '../plugin.ts'

const directory = oneOf('CACHE', 'DOCUMENTS', 'DATA', 'LIBRARY')
const place = { path: text, directory }
const content = { ...place, data: anyText, recursive: optional(flag) }

/** The files of the app, below the folders that the phone gives it. */
export const files: Subject = (phone) => {
  const { disk } = phone

  const write = async (path: string, data: string, recursive: boolean | undefined, append: boolean) => {
    // Comes before the check below, so that the check can pass; without `recursive` a missing
    // parent is an error.
    if (recursive) await disk.makeFolder(parentOf(path))
    if (!disk.hasFolder(parentOf(path))) throw new Refusal('Parent folder doesn’t exist', 'OS-PLUG-FILE-0011')
    // Decoded before it reaches the disk, so appending joins bytes and not pieces of base64.
    const bytes = new Blob([fromBase64(data)])
    await (append ? disk.append(path, bytes) : disk.write(path, bytes))
  }

  // Also serves as the check that something is there: `deleteFile`, `rmdir` and `rename` call it
  // just for its refusal.
  const described = (path: string) => {
    const entry = disk.get(path)
    if (!entry) throw new Refusal('File does not exist', 'OS-PLUG-FILE-0008')
    return {
      type: entry.folder ? 'directory' : 'file',
      size: entry.folder ? 0 : entry.bytes.size,
      mtime: entry.changedAt,
      uri: disk.addressOf(path),
    }
  }

  return {
    Filesystem: {
      writeFile: method(object(content), async (request) => {
        const path = pathOf(phone, request)
        await write(path, request.data, request.recursive, false)
        return { uri: disk.addressOf(path) }
      }),
      appendFile: method(object(content), (request) =>
        write(pathOf(phone, request), request.data, request.recursive, true),
      ),
      readFile: method(object(place), async (request) => {
        const file = disk.file(pathOf(phone, request))
        if (!file) throw new Refusal('File does not exist', 'OS-PLUG-FILE-0008')
        return { data: await toBase64(file) }
      }),
      deleteFile: method(object(place), async (request) => {
        const path = pathOf(phone, request)
        described(path)
        await disk.remove(path)
      }),
      mkdir: method(object({ ...place, recursive: optional(flag) }), async (request) => {
        const path = pathOf(phone, request)
        // An existing folder is refused even when `recursive` is set.
        if (disk.hasFolder(path)) throw new Refusal('Directory exists', 'OS-PLUG-FILE-0010')
        await disk.makeFolder(path)
      }),
      rmdir: method(object({ ...place, recursive: optional(flag) }), async (request) => {
        const path = pathOf(phone, request)
        described(path)
        // Only a folder with entries needs `recursive`; an empty one goes without it.
        if (disk.list(path).length && !request.recursive)
          throw new Refusal('Directory is not empty', 'OS-PLUG-FILE-0012')
        await disk.remove(path)
      }),
      readdir: method(object({ path: anyText, directory }), (request) => {
        const path = pathOf(phone, request)
        if (!disk.hasFolder(path)) throw new Refusal('Folder does not exist', 'OS-PLUG-FILE-0008')
        return { files: disk.list(path).map((row) => ({ name: row.name, ...described(row.path) })) }
      }),
      rename: method(
        object({ from: text, directory, to: text, toDirectory: directory }),
        async ({ from, to, toDirectory, ...request }) => {
          // Each path has its own folder, so a file can move from CACHE to DATA, for instance.
          const source = pathOf(phone, { path: from, directory: request.directory })
          const target = pathOf(phone, { path: to, directory: toDirectory })
          // The order decides which error is told: first a missing source, then a missing parent
          // of the target, then a folder in the target's place. A file in that place isn't refused
          // here.
          described(source)
          if (!disk.hasFolder(parentOf(target)))
            throw new Refusal('Parent folder doesn’t exist', 'OS-PLUG-FILE-0011')
          if (disk.hasFolder(target)) throw new Refusal('Directory exists', 'OS-PLUG-FILE-0010')
          await disk.move(source, target)
        },
      ),
      stat: method(object(place), (request) => described(pathOf(phone, request))),
      getUri: method(object(place), (request) => ({ uri: disk.addressOf(pathOf(phone, request)) })),
    },
  }
}

function pathOf(
  phone: Phone,
  { path, directory: folder }: { path: string; directory: ReturnType<typeof directory> },
) {
  // Undefined means that the path leads out of the folder. Throwing here spares the callers that
  // check.
  const inside = phone.disk.within(folder, path)
  if (inside === undefined) throw new ShapeError(`the path ${path} leaves its folder`)
  return inside
}

/** The "file:" address of a file that is there. */
export const existingFile =
  (phone: Phone): Reader<string> =>
  (value, name) => {
    const address = text(value, name)
    const path = phone.disk.pathOf(address)
    // An address without a path and a path without a file fail alike. What the reader returns is
    // the path, not the address it was given.
    if (!path || !phone.disk.file(path))
      throw new ShapeError(`${name} must be the address of a file, not ${address}`)
    return path
  }
