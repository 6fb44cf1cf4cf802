/*
 * Shows how many files are selected and offers to share or delete them. Sharing is there only in
 * the user's own drive. Both buttons need at least one file and are held back while an action on
 * the selection runs, so it can't be started twice.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import type { Drive } from '../files/openDrive.ts'
import styles from './SelectionBar.module.css'

/** What can be done with all that is selected. */
export function SelectionBar({ drive }: { drive: Drive }) {
  const { actions, conv, selection } = drive
  const tr = useTr()
  const { files, isBusy } = useStore(selection)
  return (
    <div className={styles.bar}>
      <span role="status">
        {tr('已选')} {files.length}
      </span>
      {conv === undefined && (
        <Button
          disabled={files.length === 0 || isBusy}
          onClick={() => void actions.openSelectionGroupPicker()}
        >
          {tr('分享到群')}
        </Button>
      )}
      <Button
        kind="danger"
        disabled={files.length === 0}
        busy={isBusy}
        onClick={() => void actions.deleteSelectedDriveFiles()}
      >
        {tr('删除')}
      </Button>
    </div>
  )
}
