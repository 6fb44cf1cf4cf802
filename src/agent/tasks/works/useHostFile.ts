import { useEffect, useState } from 'react'
import { type CachedHostFile, readHostFileToCache } from '#files/computer/readHostFileToCache.ts'
import { tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { isLinkDownError } from '#relay/errors.ts'
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'

const maxMegabytes = 200
/** Until the next try when the way broke off and the computer seems to be there all the same, and how many there are. */
const restMs = 1000
const mostTries = 4

/** An address at which a computer's file can be shown, as long as its view is there; null when it can't be had. */
export function useHostFile(ctl: ComputerController, host: string, path: string, defaultMediaType: string) {
  const [url, setUrl] = useState<string | null>()
  useEffect(() => {
    const ended = new AbortController()
    const computer = computerOf(ctl, host)
    let file: CachedHostFile | undefined
    let isReading = false
    let tries = 0
    const read = async () => {
      if (file || isReading || !computer.isThere || ended.signal.aborted) return
      isReading = true
      tries++
      const texts = { emptyMessage: tr('加载失败'), tooLargeMessage: tr('加载失败') }
      const options = { host, maxMegabytes, defaultMediaType, ...texts }
      try {
        file = await readHostFileToCache(ctl, path, options, undefined, ended.signal)
        setUrl(file.url)
      } catch (error) {
        if (isLinkDownError(error) && tries < mostTries) systemClock.after(restMs, read)
        else if (computer.isThere && !ended.signal.aborted) setUrl(null)
      }
      isReading = false
    }
    const unfollow = computer.onBack(read)
    void read()
    return () => {
      unfollow()
      ended.abort()
      file?.release()
    }
  }, [ctl, host, path, defaultMediaType])
  return url
}
