/*
 * Lists the maps that can show a place and opens the one that is tapped. The rows come from
 * `mapLinksFor` in its order, each with its finished address, which goes to `openExternalUrl` once
 * the sheet has been told to close.
 */
import { useTr } from '#i18n/locale.ts'
import { nativePlatform } from '#platform/native.ts'
import { Row } from '#ui/kit/Row.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './MapOpenSheet.module.css'
import { type MapApp, mapLinksFor, type Place } from './mapLinks.ts'
import { openExternalUrl } from './openExternalUrl.ts'

/**
 * `Record` demands a title for each `MapApp`, so an app added there won't compile without one
 * here.
 */
const titles: Record<MapApp, string> = {
  amap: '高德地图',
  baidu: '百度地图',
  apple: '苹果地图',
  google: '谷歌地图',
  system: '系统地图(自动选择)',
}

/** Asks which map shows the place. */
export function MapOpenSheet({ place, onClose }: { place: Place; onClose: Close }) {
  const tr = useTr()
  return (
    <Sheet title={tr('查看位置')} close={onClose}>
      {mapLinksFor(place, nativePlatform ?? 'web', tr('位置')).map(({ app, url }) => (
        <Row
          key={app}
          icon="pin"
          title={tr(titles[app])}
          leads="out"
          onClick={() => {
            onClose()
            openExternalUrl(url)
          }}
        />
      ))}
      <p className={styles.note}>{tr('装了对应 App 直接打开;没装会开它的网页')}</p>
    </Sheet>
  )
}
