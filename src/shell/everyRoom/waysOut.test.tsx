/*
 * Takes each entry of `underWay` through pairs of leaving and coming back, and polls what `look`
 * reports before, during and after each pair. Without a `look` of its own, an entry is judged by
 * the kinds of media tracks still live, gathered by the wrapped `getUserMedia`. All ways of one
 * entry share a single mounted tree, so what one way leaves running is where the next one starts.
 * The last test reads the faults of the shared `here`, so it has to stay behind the others.
 */
import { type ReactNode, useState } from 'react'
import { flushSync } from 'react-dom'
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { Opened, Over } from '#ui/layers/Over.tsx'
import { PaneShown } from '#ui/layers/PaneShown.tsx'
import { take } from './testControls.ts'
import { signInHere } from './testScreenPhone.ts'
import { underWay, type WayOut } from './testUnderWay.tsx'

agreeToAi()

setLocale('zh')
// Only a real finger can be held on to.
Element.prototype.setPointerCapture = () => {}
const here = await signInHere()

const tracks: MediaStreamTrack[] = []
const { mediaDevices } = navigator
const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices)
// Tracks are added and never taken out, across all cases: a stopped one drops out of `devicesOn`
// by its `readyState`.
mediaDevices.getUserMedia = async (wish) => {
  const stream = await getUserMedia(wish)
  tracks.push(...stream.getTracks())
  return stream
}
/** The microphones and cameras that are on. */
const devicesOn = () => tracks.flatMap(({ kind, readyState }) => (readyState === 'live' ? [kind] : [])).sort()

function putAway(isHidden: boolean) {
  const values = { hidden: isHidden, visibilityState: isHidden ? 'hidden' : 'visible' }
  // Own properties hide the getters of the prototype, and `configurable` lets the next call define
  // them again. Both are set before the event, so its listeners read the new state.
  for (const [name, value] of Object.entries(values))
    Object.defineProperty(document, name, { value, configurable: true })
  document.dispatchEvent(new Event('visibilitychange'))
}

/** A phone's timers sleep with it: only the time of day has gone on. */
function wakeUp() {
  vi.setSystemTime(Date.now() + 9 * 3_600_000)
  putAway(false)
}

let showRoom: (isShown: boolean) => void

/** A room of the app, which stays as it is while another one is in sight. */
function Room({ children }: { children: ReactNode }) {
  const [isShown, setIsShown] = useState(true)
  // Without `flushSync` the call could return before React has rendered the change.
  showRoom = (isShown) => flushSync(() => setIsShown(isShown))
  return <PaneShown value={isShown}>{children}</PaneShown>
}

const waysOut: Record<string, WayOut> = {
  'another window': [
    () => window.dispatchEvent(new Event('blur')),
    () => window.dispatchEvent(new Event('focus')),
  ],
  'the phone put away': [() => putAway(true), () => putAway(false)],
  'a night': [() => putAway(true), wakeUp],
}
const anotherRoom: WayOut = [() => showRoom(false), () => showRoom(true)]

test.each(Object.entries(underWay))(
  '%s ends with the look at it, and doesn’t go on by itself',
  async (_, thing) => {
    const { begin, goesOn, isAbove, look = devicesOn, on, open, stays = {}, steps = [] } = thing
    const ways = { ...waysOut, ...(!isAbove && { 'another room': anotherRoom }), ...thing.ways }
    const seen = async () => look(here)
    // Only `Date` is faked, so the timers behind `expect.poll` stay real.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now(), shouldAdvanceTime: true })
    onTestFinished(() => void vi.useRealTimers())
    const draw = await open(here)
    const { unmount } = await render(
      <div style={{ position: 'relative', display: 'flex', flexDirection: 'column', height: 844 }}>
        <Room>
          <Opened over={new Over(true)}>{(_, close) => draw(close)}</Opened>
        </Room>
      </div>,
    )
    await take(steps)
    let left: readonly string[] = []
    for (const [way, [leave, comeBack]] of Object.entries(ways)) {
      // With `on` as ['audio'] and nothing left, 0 < 1 begins it anew; if the last way left
      // ['audio'] running, 1 < 1 is false and it isn't begun twice.
      if (left.length < on.length) await begin()
      await expect.poll(seen, { message: `before ${way}` }).toEqual(on)
      await leave()
      // A night leaves by the same `putAway(true)`, so it shares that entry of `stays`.
      left = stays[way === 'a night' ? 'the phone put away' : way] ?? []
      await expect.poll(seen, { message: way }).toEqual(left)
      await comeBack()
      await expect.poll(seen, { message: `back from ${way}` }).toEqual(goesOn ?? left)
    }
    if (left.length < on.length) await begin()
    await expect.poll(seen, { message: 'before the end' }).toEqual(on)
    await unmount()
    await expect.poll(seen).toEqual([])
  },
)

test('the sandbox knew all that was asked', async () => expect(await here.faults()).toEqual([]))
