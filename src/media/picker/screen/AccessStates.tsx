/*
 * Builds the two screens that stand in for the library while access is missing: one can make the
 * system ask, the other leads to its settings. Both only choose texts by platform and leave the
 * layout to PickerEmptyState. Their buttons hand over to the browser's allow and the picker's
 * openSettings, and neither waits for the outcome.
 */
import { useTr } from '#i18n/locale.ts'
import type { LibraryAccess } from '#platform/plugins/mediaLibrary.ts'
import { PickerEmptyState } from '../grid/PickerEmptyState.tsx'
import { usePicker } from './PickerContext.ts'

interface AskProps {
  access: LibraryAccess
  videoOnly: boolean
}

/** The system would ask, once the user wants it to. */
export function AskForAccess({ access, videoOnly }: AskProps) {
  const tr = useTr()
  const { browser, deps } = usePicker()
  const isIos = deps.platform === 'ios'
  // The first match counts: asking for videos alone beats the platform, and access.partial matters
  // only off iOS, where it tells whether the text speaks of choosing single items.
  const body = () => {
    if (videoOnly) return tr('允许后才能在这里浏览、选择视频。')
    if (isIos) return tr('允许后才能在这里浏览、选择照片和视频。可以选「完全访问」,也可以只选部分照片。')
    return access.partial
      ? tr(
          '允许后才能在这里浏览、选择照片和视频。系统会问你「全部允许 / 选择照片和视频 / 不允许」,选哪个都能用。',
        )
      : tr('允许后才能在这里浏览、选择照片和视频。系统会弹窗问你,点「允许」就行。')
  }
  return (
    <PickerEmptyState
      icon="image"
      title={tr('还没有相册权限')}
      body={body()}
      cta={tr('允许访问')}
      onCta={() => void browser.allow()}
      note={
        isIos
          ? tr('照片只在你选好发出后才会离开手机。')
          : tr('照片只在你选好发出后才会离开手机。拒绝两次后系统不再弹窗,这里会换成「去设置开启」。')
      }
    />
  )
}

/** Only the phone's settings can change it. */
export function AccessRefused() {
  const tr = useTr()
  const picker = usePicker()
  const isIos = picker.deps.platform === 'ios'
  return (
    <PickerEmptyState
      icon="image"
      title={tr('无法访问相册中的照片')}
      body={
        isIos
          ? tr('请在 iPhone 的设置里允许 Pemberlo 访问照片。可以选「完全访问」,也可以只选部分照片。')
          : tr('请在系统设置里允许 Pemberlo 访问照片和视频。')
      }
      steps={
        isIos
          ? [tr('设置'), 'Pemberlo', tr('照片'), tr('完全访问')]
          : [tr('设置'), tr('应用'), 'Pemberlo', tr('权限'), tr('照片和视频')]
      }
      cta={tr('去设置开启')}
      onCta={() => void picker.openSettings()}
      note={tr('从设置回来会自动刷新,不用再点一次。')}
    />
  )
}
