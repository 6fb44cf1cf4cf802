import {
  nativeMiniAppScreenPlugin,
  runsFramesApart,
  type ScreenLeaseRequest,
  type ScreenLeaseState,
} from '#platform/plugins/miniAppScreen.ts'
import { createMiniAppScreenAdapter } from '#ui/screen/screenLease.ts'
import { applyStatusBarColor } from '#ui/theme/statusBar.ts'
import { pageBackgroundColor } from '#ui/theme/themes.ts'
import { MiniAppError } from '../records/MiniAppError.ts'

/** Has the phone's screen as a small app wants it; the answer gives it back. Fails where the app could do harm. */
export async function holdScreen(
  orientation: ScreenLeaseRequest['orientation'],
  runId: string,
  changed: (state: ScreenLeaseState) => void,
) {
  if (!(await runsFramesApart()))
    throw new MiniAppError('请更新手机应用或系统 WebView 后重试', 'unsafe_runtime')
  const adapter = createMiniAppScreenAdapter(nativeMiniAppScreenPlugin(), changed)
  const release = () => {
    void adapter.dispose().finally(() => applyStatusBarColor(pageBackgroundColor()))
  }
  try {
    await adapter.acquire(orientation, runId)
  } catch (error) {
    release()
    throw error
  }
  return release
}

/** What the user is told whose phone doesn't turn to the app by itself. */
export function screenNote({ supported, reason }: ScreenLeaseState) {
  // Nobody turns a screen that stands on a desk.
  if (!supported && !matchMedia('(pointer: coarse)').matches) return undefined
  if (!supported) return '当前环境由系统控制屏幕方向，可转动设备查看'
  return reason === 'orientation-system-managed' ? '当前窗口由系统控制屏幕方向' : undefined
}
