/*
 * Draws the total size of the cached chat media, the number of files with the oldest date, a bar
 * of shares and a legend. Everything is worked out from the media prop on each render. The bar and
 * the legend take order and colours from cacheKinds, which keeps them in step.
 */
import type { CSSProperties } from 'react'
import type { ImMediaStats } from '#files/relay/ImMediaCache.ts'
import { useLocale, useTr } from '#i18n/locale.ts'
import { formatBytes } from '#shared/text/sizes.ts'
import { thingsOf } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './CacheSummary.module.css'
import { cacheKinds, kindShares, sizeParts } from './cacheKinds.ts'

/** The media of chats on this phone, in one figure and by kind. */
export function CacheSummary({ media }: { media: ImMediaStats }) {
  const tr = useTr()
  const locale = useLocale()
  const { number, unit } = sizeParts(media.bytes)
  // Without an oldest time the date is left out. The text is used only in the line for a count
  // above zero.
  const since = media.oldestAt
    ? ` · ${tr('最早')} ${new Date(media.oldestAt).toLocaleDateString(locale)}`
    : ''
  // The shares serve as flex-grow factors: 300 of 400 bytes in images and 100 in voice give 75 and
  // 25. Kinds at zero get no segment, yet the legend still lists them.
  const shares = kindShares(media)
  return (
    <section className={styles.summary} aria-label={tr('缓存占用')}>
      <p className={styles.note}>
        <Icon name="drive" size={14} full /> {tr('聊天媒体缓存 · 仅存于本机')}
      </p>
      <p className={styles.size}>
        {number} <small>{unit}</small>
      </p>
      <p className={styles.note}>
        {media.count > 0
          ? `${media.count.toLocaleString(locale)} ${thingsOf(media.count, tr('个文件'))}${since}`
          : tr('还没有缓存 —— 打开过的图片、视频、语音会自动留在这里')}
      </p>
      <div role="img" aria-label={tr('各类占比')} className={styles.bar}>
        {shares
          .filter(({ share }) => share > 0)
          .map(({ id, color, share }) => (
            <i key={id} style={{ flexGrow: share, background: color }} />
          ))}
      </div>
      <dl className={styles.legend}>
        {cacheKinds.map(({ id, label, color }) => (
          <div key={id} style={{ '--kind': color } as CSSProperties}>
            <dt>{tr(label)}</dt>
            <dd>{formatBytes(media.byKind[id].bytes)}</dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
