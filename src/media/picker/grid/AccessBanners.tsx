/*
 * Two banners that stand with the picker's grid when access to the library is incomplete: one for
 * a limited choice of items, one for missing access to videos. Both only draw and translate; what
 * their buttons do comes in through the callbacks. The first differs by platform in its words, not
 * in its buttons.
 */
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import type { NativePlatform } from '#platform/native.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import styles from './AccessBanners.module.css'

interface LimitedProps {
  platform: NativePlatform
  count: number
  onManage: () => void
  onSettings: () => void
}

/** Says that the app sees only what its user has chosen. */
export function LimitedBanner({ platform, count, onManage, onSettings }: LimitedProps) {
  const tr = useTr()
  const isIos = platform === 'ios'
  // The placeholder stays in the text until after translation, so one translation serves every
  // count.
  const title = isIos ? '你只允许 Pemberlo 访问部分照片({n} 张)' : '你只允许访问部分照片和视频({n} 项)'
  return (
    <section className={styles.banner}>
      <Icon name="image" size={18} full />
      <div>
        <b>{fillPlaceholders(tr(title), { n: count })}</b>
        <p>
          {isIos
            ? tr('想发别的照片,点「选择更多照片」加进来;或在设置里改成「完全访问」。')
            : tr('点「管理」重新挑选,或在系统弹窗里改成「全部允许」。')}
        </p>
        <div className={styles.actions}>
          <button type="button" className={styles.main} onClick={onManage}>
            {isIos ? tr('选择更多照片') : tr('管理')}
          </button>
          <Button size="small" onClick={onSettings}>
            {tr('去设置')}
          </Button>
        </div>
      </div>
    </section>
  )
}

interface VideoProps {
  /**
   * When false, the button that asks for access is left out and only the way to the settings
   * remains.
   */
  canAsk: boolean
  onAllow: () => void
  onSettings: () => void
}

/**
 * Takes no platform, as its words are the same on each.
 */
export function VideoMissingBanner({ canAsk, onAllow, onSettings }: VideoProps) {
  const tr = useTr()
  return (
    <section className={styles.banner}>
      <Icon name="video" size={18} full />
      <div>
        <b>{tr('没有视频权限,这里只显示照片')}</b>
        <div className={styles.actions}>
          {canAsk && (
            <button type="button" className={styles.main} onClick={onAllow}>
              {tr('允许访问')}
            </button>
          )}
          <Button size="small" onClick={onSettings}>
            {tr('去设置')}
          </Button>
        </div>
      </div>
    </section>
  )
}
