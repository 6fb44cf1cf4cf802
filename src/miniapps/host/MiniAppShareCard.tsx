/*
 * Draws a shared small app as one button, in English or Chinese by the locale. A tap only asks for
 * the `miniapps` room with the share; fetching and running the app is left to `MiniApps`, which
 * hangs that room.
 */
import { useLocale } from '#i18n/locale.ts'
import type { MiniAppShare } from '#shared/miniapps/share.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { openRoom } from '#ui/rooms.ts'
import styles from './MiniAppShareCard.module.css'

/** A small app as somebody has shared it; a tap opens it. */
export function MiniAppShareCard({ share }: { share: MiniAppShare }) {
  const isEnglish = useLocale() === 'en'
  const kind = isEnglish ? 'Mini app' : '小程序'
  // The title falls back on the kind only when it is undefined; without a description the label
  // then reads `打开小程序 · 小程序`.
  const { description, title = kind } = share
  const open = isEnglish ? 'Open mini app' : '打开小程序'
  return (
    <button
      type="button"
      className={styles.card}
      aria-label={[open, title, description].filter(Boolean).join(' · ')}
      onClick={(event) => {
        // Keeps the tap from click handlers on whatever the card sits in.
        event.stopPropagation()
        openRoom({ room: 'miniapps', share })
      }}
    >
      <span className={styles.icon}>
        <Icon name="grid" size={24} />
      </span>
      <span className={styles.texts}>
        <span className={styles.kind}>{kind}</span>
        <b className={styles.title} dir="auto">
          {title}
        </b>
        {description && (
          <span className={styles.description} dir="auto">
            {description}
          </span>
        )}
      </span>
      <Icon name="chevronRight" size={16} />
    </button>
  )
}
