/*
 * Turns the picker's view into a headline, the expected error and a button to look again. It keeps
 * no state: what it shows follows from the `PickerView`, and the button only calls `onLocate`.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { LocationFix } from '../fix/LocationFix.ts'
import { distanceText } from './geoPlaces.ts'
import styles from './LocationStatus.module.css'
import type { PickerView } from './PlacePicker.ts'

const sourceNames = {
  gps: 'GPS 定位',
  amap: 'Wi-Fi / 基站定位',
  system: '系统估算位置',
} as const

/**
 * The order matters: a new look hides an older failure or reading, and a failure hides a reading
 * that is still there. Without a source, `approximate` picks the words.
 */
function headlineOf({ locating: isLocating, failure, reading }: PickerView) {
  if (isLocating) return '定位中…'
  if (failure !== undefined || !reading) return '定位失败'
  return reading.source ? sourceNames[reading.source] : reading.approximate ? '近似位置' : '当前位置'
}

/** How well the phone knows where it is, and a way to look again. */
export function LocationStatus({ view, onLocate }: { view: PickerView; onLocate: () => void }) {
  const tr = useTr()
  const { locating: isLocating, isRefining, isPicking, failure, reading } = view
  return (
    <div className={styles.status}>
      <div role="status" className={styles.text}>
        <p className={styles.headline}>{tr(headlineOf(view))}</p>
        {reading && !isLocating && failure === undefined && (
          <Details reading={reading} isRefining={isRefining} />
        )}
      </div>
      <div className={styles.action}>
        <Button size="small" icon="refresh" disabled={isLocating || isPicking} onClick={onLocate}>
          {tr('重新定位')}
        </Button>
      </div>
    </div>
  )
}

/**
 * The error is rounded up, so 10.2 m goes to `distanceText` as 11. The hint about a system
 * estimate waits until refining is over, as a better reading may still replace it.
 */
function Details({ reading, isRefining }: { reading: LocationFix; isRefining: boolean }) {
  const tr = useTr()
  return (
    <>
      <p className={styles.details}>
        {tr('预计误差约')} {distanceText(Math.ceil(reading.accuracyM))}
        {isRefining && ` · ${tr('正在提高定位精度…')}`}
      </p>
      {reading.source === 'system' && !isRefining && (
        <p className={styles.hint}>{tr('当前为系统估算，请核对地点')}</p>
      )}
    </>
  )
}
