import { useTr } from '#i18n/locale.ts'
import { tellOverDialogs } from '#ui/layers/coverForReaders.ts'
import './OutageBanner.css'

/** Says that what is on screen may be old. */
export function OutageBanner({ offline }: { offline: boolean }) {
  const tr = useTr()
  return (
    <div ref={tellOverDialogs} className="outage-banner" role="status" aria-live="polite">
      <span className="outage-dot" />
      {tr(offline ? '离线中,展示的是缓存内容' : '连接中…展示的是缓存内容')}
    </div>
  )
}
