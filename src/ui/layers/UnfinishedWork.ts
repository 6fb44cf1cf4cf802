import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { inSight } from '#platform/appLifecycle.ts'
import { systemClock } from '#platform/clock.ts'
import { keyValue } from '#platform/keyValue.ts'
import { randomId } from '#platform/randomId.ts'
import { windows } from '#platform/windows.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, readRows } from '#shared/records.ts'
import { clipCodePoints } from '#shared/text/codePoints.ts'
import { lateWord } from './lateWord.ts'

const mostNames = 20
const longestName = 20
const readMs = 2000

interface Texts {
  /** What was being done. */
  title: string
  /** With "{names}" for what may be missing. */
  missed: string
}

/**
 * What is done for several one after the other, and not gone on with once the app has ended, such as inviting ten people.
 * Notes on the phone who is still to come: should the app end meanwhile, its next start tells.
 */
export class UnfinishedWork {
  readonly #prefix: string
  /** What this run of the app has begun. */
  readonly #own = new Set<string>()

  constructor(
    name: string,
    private readonly texts: Texts,
  ) {
    this.#prefix = `tovra.${name}.`
  }

  /** Begins with these; `place` says where they are missing otherwise. */
  begin(account: string, names: readonly string[], place = '') {
    const about = [account, windows.own, randomId(), clipCodePoints(place, longestName)]
    const key = this.#prefix + JSON.stringify(about)
    this.#own.add(key)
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

  /** Tells what may be missing since the app ended. Nothing of it is done any more. */
  tellMissed(me: string) {
    const left = keyValue.keys().flatMap((key) => {
      const about =
        key.startsWith(this.#prefix) && !this.#own.has(key) && parseJson(key.slice(this.#prefix.length))
      const [account, window, , place] = readRows(about, filledText)
      return account === me && window ? { key, place, window } : []
    })
    for (const window of new Set(left.map(({ window }) => window))) {
      const tell = lateWord(tr(this.texts.title))
      const notes = left.filter((other) => other.window === window)
      void windows
        .whenClosed(window)
        .then(inSight)
        .then(() => {
          const missed = notes.flatMap(({ key, place }) => {
            const names = readRows(parseJson(keyValue.get(key) ?? ''), filledText)
            return names.length > 0 && place ? `${place} (${names.join('、')})` : names
          })
          for (const { key } of notes) keyValue.remove(key)
          const names = missed.join('、')
          if (names) tell(fillPlaceholders(tr(this.texts.missed), { names }))
        })
    }
  }
}
