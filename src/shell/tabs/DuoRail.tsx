import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { dispatchBack, useAnySubscreenOpen } from '#ui/layers/back.ts'
import type { RailSide } from '#ui/screen/duoDisplay.ts'
import styles from './DuoRail.module.css'

interface Props {
  side: RailSide
  /** The shell's own way back, for when nothing on screen takes the request. */
  onBack: () => void
  /** The tab buttons. */
  children: ReactNode
}

/** The tabs at the side that a device with two displays keeps free for them. */
export function DuoRail({ side, onBack, children }: Props) {
  const tr = useTr()
  const nested = useAnySubscreenOpen()
  return (
    <nav className={styles.rail} data-side={side} aria-label={tr('主导航')}>
      {nested && (
        <button
          type="button"
          className={styles.back}
          aria-label={tr('返回')}
          onPointerDown={(event) => event.preventDefault()}
          onClick={() => {
            if (!dispatchBack()) onBack()
          }}
        >
          <Icon name={side === 'right' ? 'chevronLeft' : 'chevronRight'} size={22} />
        </button>
      )}
      <div className={`tabbar ${styles.tabs}`}>{children}</div>
    </nav>
  )
}
