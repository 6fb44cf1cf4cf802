import { tr } from '#i18n/locale.ts'
import { mediaSaverPlugin } from '#platform/plugins/mediaSaver.ts'
import { showSaveToast } from './saveToast.ts'

/** The user has been told already; whoever catches it shows it only where it stands anyway. */
class ToastedSaveError extends Error {}

export const isToastedSaveError = (error: unknown) => error instanceof ToastedSaveError

/** What the saver on iOS refuses, in words for the user. */
export function photoSaveError(error: unknown, fileName: string, mayToast: boolean): Error {
  const { code } = Object(error) as { code?: unknown }
  if (code === 'PHOTOS_DENIED') {
    const text = tr('没有存进「照片」的权限，请到 设置 › Pemberlo › 照片 里允许「仅添加」')
    if (!mayToast) return new Error(text)
    showSaveToast(tr('没有存进「照片」的权限'), tr('请到 设置 › Pemberlo › 照片 里允许「仅添加」'), [
      {
        label: tr('打开设置'),
        run: () =>
          mediaSaverPlugin()
            ?.openSettings()
            .catch(() => {}),
      },
    ])
    return new ToastedSaveError(text)
  }
  if (code === 'PHOTOS_RESTRICTED') {
    return new Error(tr('这台设备不允许 App 往「照片」里存（屏幕使用时间或设备管理限制）'))
  }
  if (code === 'PHOTOS_UNSUPPORTED') return new Error(`${tr('「照片」不收这个文件')}: ${fileName}`)
  return error instanceof Error ? error : new Error(String(error))
}
