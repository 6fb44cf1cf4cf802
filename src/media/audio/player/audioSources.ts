import { ByteBudgetLru } from '#shared/ByteBudgetLru.ts'
import { base64ToBytes } from '#shared/text/base64.ts'

interface AudioFile {
  mediaType: string
  dataBase64: string
}

/** A conversation that is scrolled through from end to end would fill the memory. */
const mostRecordings = 100
const urls = new ByteBudgetLru<Promise<string>>({
  budgetBytes: mostRecordings,
  sizeOf: () => 1,
  onRemove: (url) => void url.then(URL.revokeObjectURL, () => {}),
})

/**
 * An address that plays the source. A recording is read once for each scope, which names the account and the computer
 * that it lies on.
 */
export function resolveAudioUrl(
  source: string,
  read: (source: string) => Promise<AudioFile>,
  scope = '',
): Promise<string> {
  if (/^(blob|data|https?):/i.test(source)) return Promise.resolve(source)
  const key = `${scope}|${source}`
  const known = urls.get(key)
  if (known) return known
  const url = read(source).then(({ mediaType, dataBase64 }) =>
    URL.createObjectURL(new Blob([base64ToBytes(dataBase64)], { type: mediaType })),
  )
  urls.set(key, url)
  url.catch(() => {
    if (urls.peek(key) === url) urls.delete(key)
  })
  return url
}

/** Lets go of every recording that was read for the account that signs out. */
export const forgetAudioSources = () => urls.clear()
