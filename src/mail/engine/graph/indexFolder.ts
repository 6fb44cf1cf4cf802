import { phoneFolder } from '#platform/plugins/filesystem.ts'
import { base64ToBytes, bytesToBase64 } from '#shared/text/base64.ts'
import type { IndexFolder } from './GraphIndexes.ts'

const name = 'mail-graph-v1'

/** The folder among the app's own files, where nobody looks into it. */
export function graphIndexFolder(): IndexFolder {
  const files = () => {
    const found = phoneFolder('LIBRARY')
    if (!found) throw new Error('The app has no files here')
    return found
  }
  return {
    read: async (file) =>
      new TextDecoder().decode(base64ToBytes(String(await files().read(`${name}/${file}`)))),
    async write(file, text) {
      const unfinished = `${name}/${file}.${crypto.randomUUID()}.tmp`
      try {
        await files().write(unfinished, bytesToBase64(new TextEncoder().encode(text)))
        await files().rename(unfinished, `${name}/${file}`)
      } catch (error) {
        await files()
          .remove(unfinished)
          .catch(() => {})
        throw error
      }
    },
    remove: (file) => files().remove(`${name}/${file}`),
    async removeAll() {
      const isThere = await files()
        .stat(name)
        .then(
          () => true,
          () => false,
        )
      if (isThere) await files().removeFolder(name)
    },
  }
}
