/*
 * Polls a speed source while its pane is in sight and renders a waiting clock, a rate or nothing.
 * Each poll turns the reading into what would be shown, and the state changes when that differs. A
 * hidden pane has no timer and keeps its last picture.
 */
import { useContext, useEffect, useState } from 'react'
import { clockText } from '#agent/render/messageSpeed.ts'
import { useTr } from '#i18n/locale.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import styles from './SpeedBadge.module.css'
import { rateText, type SpeedReading, sameSpeedState } from './speedMeter.ts'

const refreshMs = 400

type Speed = { read(): SpeedReading }

/** How fast the model writes, or how long it has kept people waiting. */
export function SpeedBadge({ speed }: { speed: Speed }) {
  const tr = useTr()
  const isShown = useContext(PaneActiveContext)
  const [{ reading, waited }, setShown] = useState(() => look(speed))
  useEffect(() => {
    if (!isShown) return
    const refresh = () =>
      setShown((shown) => {
        const next = look(speed)
        // Handing back the old object lets React skip the render; a rate that moves from 41.6 to
        // 41.8 still reads 42.
        return sameSpeedState(shown.reading, next.reading) && shown.waited === next.waited ? shown : next
      })
    // Without this, a pane that comes back would show its old reading until the first tick.
    refresh()
    const timer = setInterval(refresh, refreshMs)
    return () => clearInterval(timer)
  }, [speed, isShown])

  // Empty when there is no speed, and then the last return renders nothing.
  const rate = rateText(reading)
  if (reading.waiting) {
    return (
      <span className={styles.badge} data-source="waiting" title={tr('请求已发出，模型还没开始回复')}>
        <i className={styles.dot} />
        {tr('等模型回复')}
        {waited && ` · ${tr('已等')} ${waited}`}
      </span>
    )
  }
  return (
    rate && (
      <span
        className={styles.badge}
        data-source={reading.source}
        data-idle={!reading.generating || undefined}
        title={tr('输出速度')}
      >
        <i className={styles.dot} />
        {rate} tok/s
      </span>
    )
  )
}

function look(speed: Speed) {
  const reading = speed.read()
  const { waitingSince } = reading
  return { reading, waited: waitingSince === undefined ? '' : clockText(Date.now() - waitingSince) }
}
