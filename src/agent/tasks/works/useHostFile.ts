import { useEffect, useState } from 'react'
import { type CachedHostFile, readHostFileToCache } from '#files/computer/readHostFileToCache.ts'
import { tr } from '#i18n/locale.ts'
import type { ComputerController } from '#relay/hosts/computerOf.ts'

const maxMegabytes = 200

/** An address at which a computer's file can be shown, as long as its view is there; null when it can't be had. */
export function useHostFile(ctl: ComputerController, host: string, path: string, defaultMediaType: string) {
  const [url, setUrl] = useState<string | null>()
  useEffect(() => {
    const ended = new AbortController()
    let file: CachedHostFile | undefined
    const texts = { emptyMessage: tr('加载失败'), tooLargeMessage: tr('加载失败') }
    const options = { host, maxMegabytes, defaultMediaType, ...texts }
    readHostFileToCache(ctl, path, options, undefined, ended.signal).then(
      (found) => {
        file = found
        setUrl(found.url)
      },
      () => {
        if (!ended.signal.aborted) setUrl(null)
      },
    )
    return () => {
      ended.abort()
      file?.release()
    }
  }, [ctl, host, path, defaultMediaType])
  return url
}
