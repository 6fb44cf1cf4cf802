import { useTr } from '#i18n/locale.ts'
import { announce } from '#ui/announce.ts'
import './OutageBanner.css'

/** Once for each outage: each try to connect changes the words. */
const tell = (banner: HTMLElement | null) => {
  if (banner) announce(banner.textContent)
}

/** Says that what is on screen may be old. */
export function OutageBanner({ offline }: { offline: boolean }) {
  const tr = useTr()
  return (
    <div ref={tell} className="outage-banner" role="status" aria-live="off">
      <span className="outage-dot" />
      {tr(offline ? '离线中,展示的是缓存内容' : '连接中…展示的是缓存内容')}
    </div>
  )
}
