/*
 * Connects AppUpdate to the phone, the clock and the toasts, and gives components hooks to read
 * it. Both hooks reach the store through useController with the same appUpdateFor, so that they
 * follow one state and not two.
 */
import { downloadAndInstallApk } from '#files/phone/apk.ts'
import { readAppInfo } from '#platform/appInfo.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { systemClock } from '#platform/clock.ts'
import { nativePlatform } from '#platform/native.ts'
import { openExternal } from '#platform/openExternal.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { showToast } from '#ui/layers/toast.ts'
import { useStore } from '#ui/useStore.ts'
import { AppUpdate, newerRelease } from './AppUpdate.ts'

/** Long enough to read why. */
const failureShownMs = 6000

export const appUpdateFor = perSignIn(
  (ctl: MultiNodeController) =>
    new AppUpdate({
      ctl,
      clock: systemClock,
      platform: nativePlatform,
      // Without app info the version is undefined, which the pages show as dots.
      readVersion: async () => (await readAppInfo())?.version,
      onAppActiveChange,
      install: downloadAndInstallApk,
      open: openExternal,
      tell: (text) => showToast(text, failureShownMs),
    }),
)

/** The release that the user could update to. */
export const useNewerRelease = (ctl: MultiNodeController) =>
  useStore(useController(ctl, appUpdateFor), newerRelease)

/** The app's own version, and whether there is a newer one. */
export function useAppUpdate(ctl: MultiNodeController) {
  const update = useController(ctl, appUpdateFor)
  const view = useStore(update)
  // The newer release is worked out from the view just read, so the two can't disagree within a
  // render.
  return { ...view, update, newer: newerRelease(view) }
}
