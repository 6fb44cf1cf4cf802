/*
 * Answers requests for a position from the phone's options, after a delay that differs by source.
 * Geolocation is there on each platform, FreshLocation on Android, and AmapLocation on Android
 * when the `amap` option is set. The coordinates are the same for all three; accuracy, delay and
 * labels differ. The calls of AmapLocation share one `consent` variable, which must be 'granted'
 * before it gives a position.
 */
import { count, flag, object, oneOf, optional, text } from '../../../core/shape.ts'
import type { Phone, Subject } from '../Phone.ts'
import { method, Refusal } from '../plugin.ts'

/**
 * Another name for `text`, so a colour gets no check of its format.
 */
const color = text
const options = {
  locale: oneOf('zh', 'en'),
  appearance: optional(
    object({
      surface: color,
      text: color,
      muted: color,
      accent: color,
      onAccent: color,
      accentSoft: color,
      border: color,
      radius: count,
    }),
  ),
}
const request = { timeout: count, requestId: text }

/**
 * `??` falls back only when an option is missing, so a latitude of 0 is kept. Callers build this
 * after their wait, which makes the timestamp the moment of the answer.
 */
const positionOf = (phone: Phone, accuracy: number) => ({
  coords: {
    latitude: Number(phone.option('lat') ?? 31.2304),
    longitude: Number(phone.option('lng') ?? 121.4737),
    accuracy,
  },
  timestamp: Date.now(),
})

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/**
 * Where the phone is: "?lat=…&lng=…". With `location` "denied" it tells nothing, and with "none" it doesn't know;
 * with `amap` Android can also ask Wi-Fi and cell towers, once the user agrees.
 */
export const location: Subject = (phone) => {
  let consent = phone.option('amap') === 'granted' ? 'granted' : 'unknown'
  // Any value of `location` that isn't empty makes positions fail, so 'denied' and 'none' end
  // alike here.
  const know = () => {
    if (phone.option('location')) throw new Refusal('Location unavailable')
  }
  // With 'none' the permissions still read 'granted', although positions fail.
  const state = () => (phone.option('location') === 'denied' ? 'denied' : 'granted')
  const plugins = {
    Geolocation: {
      checkPermissions: method(object({}), () => ({ location: state(), coarseLocation: state() })),
      requestPermissions: method(object({}), () => ({ location: state(), coarseLocation: state() })),
      getCurrentPosition: method(
        object({ enableHighAccuracy: flag, timeout: count, maximumAge: count }),
        async ({ enableHighAccuracy }) => {
          know()
          // High accuracy takes 900 ms and gives 12; otherwise it is 200 ms and 180.
          await wait(enableHighAccuracy ? 900 : 200)
          return positionOf(phone, enableHighAccuracy ? 12 : 180)
        },
      ),
    },
  }
  if (phone.platform === 'ios') return plugins
  return {
    ...plugins,
    FreshLocation: {
      getCurrentPosition: method(object(request), async () => {
        know()
        await wait(1500)
        return { ...positionOf(phone, 12), source: 'gps', provider: 'gps', mocked: false, ageMs: 0 }
      }),
      cancel: method(object({ requestId: text })),
    },
    ...(phone.option('amap') && {
      AmapLocation: {
        getCurrentPosition: method(object({ ...request, ...options }), async () => {
          know()
          // Both 'unknown' and 'denied' are refused, so `requestConsent` has to come first unless
          // the option already grants it.
          if (consent !== 'granted') throw new Refusal('No consent')
          await wait(600)
          return {
            ...positionOf(phone, 35),
            source: 'amap',
            provider: 'amap',
            coordinateType: 'WGS84',
            locationType: 5,
            mocked: false,
            ageMs: 0,
          }
        }),
        cancel: method(object({ requestId: text })),
        getStatus: method(object({}), () => ({ configured: true, consent })),
        requestConsent: method(object({ ...request, ...options }), async () => {
          const answer = await phone.ask({ title: 'Network location', buttons: ['Agree', 'Refuse'] })
          // Anything but 'Agree' counts as a refusal, also when no button was chosen.
          consent = answer === 'Agree' ? 'granted' : 'denied'
          return { consent }
        }),
        setConsent: method(object({ granted: oneOf(false) }), () => {
          // The shape admits only false: consent can be withdrawn here, but not given.
          consent = 'denied'
          return { consent }
        }),
      },
    }),
  }
}
