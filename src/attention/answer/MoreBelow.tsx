import type { MouseEvent } from 'react'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { useTr } from '#i18n/locale.ts'
import { scrollerOf } from '#ui/keyboard/focusedField.ts'
import { Button } from '#ui/kit/Button.tsx'
import styles from './MoreBelow.module.css'

/** Lies over the end of what is in sight, and leads on to what has to be seen. */
export function MoreBelow() {
  const tr = useTr()
  const scrollOn = ({ currentTarget }: MouseEvent) => {
    const scroller = scrollerOf(currentTarget)
    scroller?.scrollBy({ top: scroller.clientHeight * 0.8, behavior: 'smooth' })
  }
  return (
    <div className={styles.more}>
      <Button size="small" chevron onMouseDown={preventButtonFocusSteal} onClick={scrollOn}>
        {tr('看到最后才能允许')}
      </Button>
    </div>
  )
}
