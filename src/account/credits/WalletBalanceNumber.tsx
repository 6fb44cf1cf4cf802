import { useLayoutEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { CreditsCounter } from './CreditsCounter.tsx'
import styles from './WalletBalanceNumber.module.css'

const gapPx = 4
const smallestPx = 14

/** Makes the digits as small as the box asks for, so that they stand in one line with their unit. */
function fitDigits(box: HTMLElement) {
  const [digits, unit] = (box.firstElementChild?.children ?? []) as unknown as HTMLElement[]
  const width = box.clientWidth
  if (!digits || !unit || width === 0) return
  digits.style.fontSize = ''
  const room = width - unit.offsetWidth - gapPx
  if (digits.offsetWidth <= room) return
  const size = Number.parseFloat(getComputedStyle(digits).fontSize)
  digits.style.fontSize = `${Math.max(smallestPx, Math.floor((size * room) / digits.offsetWidth))}px`
}

interface Props {
  /** Nothing while nobody knows it. */
  balance: number | undefined
  /** Whose balance it is, see `creditScopeOf`. */
  scope: string
}

/** What an account has left, in one big figure that fits its place. */
export function WalletBalanceNumber({ balance, scope }: Props) {
  const unit = useTr()('积分')
  const box = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const element = box.current!
    // With the next frame: smaller digits may change the height of what is being watched.
    const sizes = new ResizeObserver(() => requestAnimationFrame(() => fitDigits(element)))
    sizes.observe(element)
    return () => sizes.disconnect()
  }, [])
  useLayoutEffect(() => fitDigits(box.current!), [balance, unit])
  return (
    <div ref={box} className={styles.box}>
      <CreditsCounter balance={balance} scope={scope} unit={unit} />
    </div>
  )
}
