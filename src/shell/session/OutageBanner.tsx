import { useTr } from '#i18n/locale.ts'
import { announce } from '#ui/announce.ts'
import './OutageBanner.css'

/** Each start has a moment without a connection. */
const startMs = 2000

/** Once for each outage: each try to connect changes the words. */
function tell(banner: HTMLElement | null) {
  const words = banner?.textContent ?? ''
  const timer = setTimeout(() => announce(words), startMs)
  return () => clearTimeout(timer)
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
