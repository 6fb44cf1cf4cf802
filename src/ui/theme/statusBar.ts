import { isAndroid, isNativeApp } from '#platform/native.ts'
import { nativeMiniAppScreenPlugin } from '#platform/plugins/miniAppScreen.ts'
import {
  hideNativeStatusBar,
  setStatusBarBackground,
  setStatusBarIcons,
  showNativeStatusBar,
} from '#platform/plugins/statusBar.ts'
import { isLightColor } from './cssColor.ts'

const chrome = { glass: false, chatBottom: false }
let queue: Promise<unknown> = Promise.resolve()

/** One after another, so that the last colour asked for is the one that stays. */
function enqueue(update: () => Promise<unknown>) {
  if (isNativeApp) queue = queue.then(update).catch(() => {})
}

/** Lets the system's status bar follow the colour behind it. */
export const applyStatusBarColor = (color: string) =>
  enqueue(async () => {
    const darkIcons = isLightColor(color)
    await setStatusBarIcons(darkIcons)
    if (!isAndroid || (await setHeaderChrome(color, darkIcons))) return
    await setStatusBarBackground(color)
  })

async function setHeaderChrome(color: string, darkIcons: boolean) {
  const plugin = nativeMiniAppScreenPlugin()
  if (!plugin?.setHeaderChrome) return false
  try {
    await plugin.setHeaderChrome({ color, ...chrome, darkIcons })
    return true
  } catch {
    return false
  }
}

/** Tells Android's header what lies under it: a frosted page header, a bar at the bottom. */
export function setStatusBarChrome(glass: boolean, color: string, chatBottom = false) {
  Object.assign(chrome, { glass, chatBottom })
  applyStatusBarColor(color)
}

/** Hides the bar; the answer shows it again. */
export function hideStatusBar() {
  let hidden = true
  enqueue(() => hideNativeStatusBar(() => hidden))
  return () => {
    hidden = false
    enqueue(showNativeStatusBar)
  }
}
