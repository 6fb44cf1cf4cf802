/*
 * Shows the sticker panel for as long as the drawer isn't 'closed'. It can be used only while
 * 'open': when returning or closing it still fills its place but is inert, and the surface beside
 * it that closes on a tap is gone.
 */
import { useLayoutEffect, useRef } from 'react'
import { rememberFocus } from '#ui/layers/focusReturn.ts'
import { useOpenLayer } from '#ui/layers/openLayers.ts'
import { onDemand } from '#ui/onDemand.tsx'
import { useStore } from '#ui/useStore.ts'
import { useLeave } from '../../page/useLeave.ts'
import type { StickerItem } from '../../stickers/stickerRecords.ts'
import type { StickerDrawer } from './StickerDrawer.ts'
import styles from './StickerDrawerPane.module.css'

const StickerPanel = onDemand(async () => (await import('../../stickers/StickerPanel.tsx')).StickerPanel)

interface Props {
  drawer: StickerDrawer
  onEmoji: (emoji: string) => void
  onSticker: (sticker: StickerItem) => void
}

/** Stands where the keyboard does. A tap on the thread closes it. */
export function StickerDrawerPane({ drawer, ...actions }: Props) {
  const { state } = useStore(drawer)
  const isOpen = state === 'open'
  useLeave(isOpen, drawer.close)
  useOpenLayer('menu', { open: isOpen })
  const pane = useRef<HTMLDivElement>(null)
  // The focus goes back only if it is still inside the pane. If the text field has taken it
  // meanwhile, giving it back would pull it away from there.
  useLayoutEffect(() => {
    const { current } = pane
    if (!isOpen || !current) return
    const giveBack = rememberFocus(current)
    return () => {
      if (current.contains(document.activeElement)) giveBack()
    }
  }, [isOpen])
  // Has to stay below the hooks, which run for a closed drawer too.
  if (state === 'closed') return null
  return (
    <>
      {isOpen && <div className={styles.beside} onPointerUp={drawer.close} />}
      <div ref={pane} className={styles.drawer} data-state={state} inert={!isOpen}>
        <StickerPanel {...actions} />
      </div>
    </>
  )
}
