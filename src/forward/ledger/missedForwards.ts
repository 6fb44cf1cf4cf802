import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { inSight } from '#platform/appLifecycle.ts'
import { systemClock } from '#platform/clock.ts'
import { keyValue } from '#platform/keyValue.ts'
import { randomId } from '#platform/randomId.ts'
import { windows } from '#platform/windows.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, readRows } from '#shared/records.ts'
import { clipCodePoints } from '#shared/text/codePoints.ts'
import { lateWord } from '#ui/layers/lateWord.ts'

const prefix = 'tovra.forwarding.'
const mostNames = 20
const longestName = 20
const readMs = 2000

/** Forwards that this run of the app has begun. */
const own = new Set<string>()

/** Notes on the phone who is still to get something: should the app end meanwhile, its next start tells. */
export function noteForward(account: string, names: readonly string[]) {
  const key = prefix + JSON.stringify([account, windows.own, randomId()])
  own.add(key)
  let missing = names
  const keep = () => {
    const short = missing.slice(0, mostNames).map((name) => clipCodePoints(name, longestName))
    if (short.length > 0) keyValue.set(key, JSON.stringify(short))
    else keyValue.remove(key)
  }
  keep()
  return {
    reached(name: string) {
      missing = missing.filter((_, at) => at !== missing.indexOf(name))
      keep()
    },
    /**
     * What became of it has been said, and is read once the phone isn't put away. A page that is being reloaded hears
     * that its requests broke off, but has no time left to say so.
     */
    end: () => void inSight().then(() => systemClock.after(readMs, () => keyValue.remove(key))),
  }
}

/** Tells who may have missed what was being forwarded when the app ended. Nothing of it is sent any more. */
export function tellMissedForwards(ctl: Parameters<typeof accountKeyOf>[0]) {
  const me = accountKeyOf(ctl)
  const left = keyValue.keys().flatMap((key) => {
    const about = key.startsWith(prefix) && !own.has(key) && parseJson(key.slice(prefix.length))
    const [account, window] = readRows(about, filledText)
    return account === me && window ? { key, window } : []
  })
  for (const window of new Set(left.map(({ window }) => window))) {
    const tell = lateWord(tr('转发'))
    const keys = left.filter((other) => other.window === window).map(({ key }) => key)
    void windows
      .whenClosed(window)
      .then(inSight)
      .then(() => {
        const names = keys.flatMap((key) => readRows(parseJson(keyValue.get(key) ?? ''), filledText))
        for (const key of keys) keyValue.remove(key)
        const text = tr('上次还没发完应用就关闭了，可能没收到：{names}')
        if (names.length > 0) tell(fillPlaceholders(text, { names: names.join('、') }))
      })
  }
}
