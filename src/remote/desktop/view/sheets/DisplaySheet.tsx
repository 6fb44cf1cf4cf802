/*
 * Lists the computer's displays as cards and hands the chosen one's id to the desktop. The cards
 * follow the session's snapshot, so the check mark moves when displayId changes there, not on the
 * press.
 */
import { useStore } from '#ui/useStore.ts'
import { useRemoteTr } from '../../../remoteTr.ts'
import type { OpenDesktop } from '../OpenDesktop.ts'
import { ChoiceCard } from './ChoiceCard.tsx'
import { SceneSheet } from './SceneSheet.tsx'
import styles from './sheets.module.css'

export function DisplaySheet({ desktop }: { desktop: OpenDesktop }) {
  const tr = useRemoteTr()
  const { phase, displays, displayId, switchingDisplayId, displayError } = useStore(desktop).snapshot
  // A switch that is under way blocks the next one, but one that failed doesn't, even though
  // switchingDisplayId is still set: with 'b' on its way and an error present, the cards can be
  // pressed again.
  const canChoose = phase === 'connected' && (switchingDisplayId === undefined || displayError !== undefined)
  return (
    <SceneSheet title={tr('选择显示器')} onClose={desktop.closeSheet}>
      <div className={styles.choices}>
        {displays.map(({ id, name, width, height, primary }, index) => (
          <ChoiceCard
            key={id}
            title={
              <>
                {name || `${tr('显示器')} ${index + 1}`}
                {primary && ` · ${tr('主屏幕')}`}
              </>
            }
            note={`${width} × ${height}`}
            chosen={id === displayId}
            disabled={!canChoose}
            onChoose={() => void desktop.chooseDisplay(id)}
          />
        ))}
      </div>
      {displays.length > 1 && <p className={styles.hint}>{tr('在工具栏上向上或向下滑动可切换屏幕。')}</p>}
    </SceneSheet>
  )
}
