import { useRemoteTr } from '../../remoteTr.ts'
import type { RemoteDesktopSnapshot } from '../session/snapshot.ts'
import { type SwitchKind, switchKinds } from '../session/switchKinds.ts'
import { type NamedComputer, useDesktopText } from './desktopText.ts'
import type { DesktopSheet } from './OpenDesktop.ts'
import styles from './SessionNotices.module.css'

interface Props {
  snapshot: RemoteDesktopSnapshot
  computer: NamedComputer
  /** What became of a wish to lie. */
  fullscreenNotice: string | undefined
  onOpenSheet: (sheet: DesktopSheet) => void
}

/** How a change is told while it is under way, and where it can be chosen again. */
const changes = {
  display: { running: '正在切换屏幕…', choose: '选择显示器', sheet: 'displays' },
  quality: { running: '正在调整画质…', choose: '选择画质', sheet: 'quality' },
  frameRate: { running: '正在调整帧率…', choose: '选择帧率', sheet: 'quality' },
} as const satisfies Record<SwitchKind, { running: string; choose: string; sheet: DesktopSheet }>

const kinds = Object.keys(changes) as SwitchKind[]

/** Tells over the picture what is being changed, and what didn't work. */
export function SessionNotices({ snapshot, computer, fullscreenNotice, onOpenSheet }: Props) {
  const tr = useRemoteTr()
  const say = useDesktopText(computer)
  return (
    <div role="status" className={styles.notices}>
      {fullscreenNotice && <p className={styles.notice}>{tr(fullscreenNotice)}</p>}
      {kinds.map((kind) => {
        const error = snapshot[switchKinds[kind].error]
        const { running, choose, sheet } = changes[kind]
        if (!error && snapshot[switchKinds[kind].switching] === undefined) return null
        return (
          <div key={kind} className={styles.notice}>
            <p>{error ? say(error) : tr(running)}</p>
            {error && (
              <button type="button" onClick={() => onOpenSheet(sheet)}>
                {tr(choose)}
              </button>
            )}
          </div>
        )
      })}
    </div>
  )
}
