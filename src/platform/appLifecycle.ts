import { onBrowserBack } from './browserBack.ts'
import { isAndroid, isNativeApp, isWebBuild } from './native.ts'

/** The module, not the plug-in itself: a promise takes a plug-in's proxy for another promise. */
const app = () => import('@capacitor/app')

/** Stops a native listener, also one whose registration is still under way. */
const stoppable = (registration: Promise<{ remove(): Promise<void> }>) => () => {
  void registration.then((listener) => listener.remove()).catch(() => {})
}

/** Phones take a while to register a listener: one hears for all, so that whoever comes later misses nothing. */
const nativeChanges = new EventTarget()
let isListening = false

async function listenToPhone() {
  isListening = true
  const tell = (isActive: boolean) =>
    nativeChanges.dispatchEvent(new CustomEvent('change', { detail: isActive }))
  let callOff = () => {}
  try {
    const { App } = await app()
    await App.addListener('appStateChange', ({ isActive }) => {
      callOff()
      if (!isActive) return void tell(false)
      // Android tells of a return a moment before the page counts as seen, when nothing goes on yet.
      callOff = onceInSight(() => {
        tell(true)
        return () => {}
      })
    })
  } catch {
    isListening = false
  }
}

function onNativeActiveChange(listener: (active: boolean) => void) {
  if (!isListening) void listenToPhone()
  const changed = (event: Event) => listener((event as CustomEvent<boolean>).detail)
  nativeChanges.addEventListener('change', changed)
  return () => nativeChanges.removeEventListener('change', changed)
}

/** Calls back each time the app comes to the front or leaves it. */
export function onAppActiveChange(listener: (active: boolean) => void) {
  if (isNativeApp) return onNativeActiveChange(listener)
  const changed = () => listener(document.visibilityState === 'visible')
  document.addEventListener('visibilitychange', changed)
  return () => document.removeEventListener('visibilitychange', changed)
}

/** Calls back whenever the page may have come back into sight: shown, focused, or its app brought to the front. */
export function onPageSeen(listener: () => void) {
  const seen = () => document.visibilityState === 'visible' && listener()
  const stop = onAppActiveChange((active) => active && listener())
  document.addEventListener('visibilitychange', seen)
  window.addEventListener('focus', seen)
  return () => {
    stop()
    document.removeEventListener('visibilitychange', seen)
    window.removeEventListener('focus', seen)
  }
}

/** Begins something once the page is in sight, at once if it is. The answer calls it off, or ends what has begun. */
export function onceInSight(begin: () => () => void): () => void {
  if (globalThis.document?.visibilityState !== 'hidden') return begin()
  let end = onPageSeen(() => {
    end()
    end = begin()
  })
  return () => end()
}

/** Settles once the page is in sight: behind others the system refuses an app many things. */
export const inSight = () =>
  new Promise<void>((resolve) => {
    onceInSight(() => {
      resolve()
      return () => {}
    })
  })

/**
 * Hands over each Back of the system: Android's button, or that of a plain browser. What the app doesn't take sends
 * Android's app to the background, where it stays open, and leaves the page in a browser.
 */
export function onSystemBack(isTaken: () => boolean) {
  if (isWebBuild) return onBrowserBack(isTaken)
  if (!isAndroid) return () => {}
  return stoppable(
    app().then(({ App }) => App.addListener('backButton', () => void (isTaken() || moveToBackground()))),
  )
}

/** Only Android lets an app do that. */
export async function moveToBackground() {
  if (isAndroid) await (await app()).App.minimizeApp()
}

export const exitApp = async () => (await app()).App.exitApp().catch(() => {})
