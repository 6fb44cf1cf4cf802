/*
 * Offers saving, forwarding and reporting a picture in a sheet, with a row for each handler that
 * is given. The sheet does none of this itself: a tapped row closes it and then calls its handler,
 * while cancel and the back handler only close it.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { useBackHandler } from '#ui/layers/back.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './ImageSheet.module.css'

interface Props {
  close: Close
  onSave?: () => void
  /** Another one is being saved: this one would be passed over. */
  isSaving: boolean
  onForward?: () => void
  onReport?: () => void
}

/** What can be done with a picture, after a long press on it. */
export function ImageSheet({ close, onSave, isSaving, onForward, onReport }: Props) {
  const tr = useTr()
  useBackHandler(() => {
    close()
    return true
  })
  // Wraps a row's action so that the sheet is told to close before the action starts, and whatever
  // the action opens comes after that.
  const first = (action: () => void) => () => {
    close()
    action()
  }
  return (
    <Sheet label={tr('更多操作')} close={close}>
      <div className={styles.actions}>
        <Card>
          {onSave && (
            <Row
              icon="download"
              title={tr('保存')}
              disabled={isSaving}
              leads="nowhere"
              onClick={first(onSave)}
            />
          )}
          {onForward && <Row icon="forward" title={tr('转发')} leads="nowhere" onClick={first(onForward)} />}
          {onReport && <Row icon="flag" title={tr('举报')} leads="nowhere" onClick={first(onReport)} />}
        </Card>
        <Button size="tall" wide onClick={close}>
          {tr('取消')}
        </Button>
      </div>
    </Sheet>
  )
}
