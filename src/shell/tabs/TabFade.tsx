import { useAnyOverlayOpen } from '#ui/layers/back.ts'
import styles from './MainTabShell.module.css'

/** Lets the list end softly beneath the tab bar; it goes with the bar. */
export function TabFade({ hidden }: { hidden: boolean }) {
  const isCovered = useAnyOverlayOpen()
  return <div className={styles.fade} hidden={hidden || isCovered} />
}
