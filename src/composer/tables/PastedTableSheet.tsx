/*
 * Offers three ways to go on with a pasted table: a picture, a table in the cloud or the plain
 * text from the clipboard. A choice closes the sheet first and then starts its work, so pictures
 * and texts go out through the callbacks, and failures show as toasts, when the sheet has been
 * told to close.
 */
import { useTr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import type { LateController } from '#relay/http/SignedIn.ts'
import { counted } from '#shared/text/translate.ts'
import { Row } from '#ui/kit/Row.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { columnCount } from './detectPastedTable.ts'
import { importTableToGroup } from './importTableToGroup.ts'
import styles from './PastedTableSheet.module.css'
import type { PastedTable } from './pastedTable.ts'
import { renderTableImage } from './renderTableImage.ts'
import { tablePictureName } from './tablePictureName.ts'

interface Props {
  ctl: LateController
  table: PastedTable
  /** The group that the table is pasted into. */
  conv?: string
  /** May come when its composer has gone on to something else. */
  onPicture: (picture: File) => void
  onText: (text: string) => void
  /** What the group can be told of its new table. */
  onAnnounce?: (text: string) => void
  close: Close
}

/** Asks what a pasted table should become. */
export function PastedTableSheet({ ctl, table, conv, onPicture, onText, onAnnounce, close }: Props) {
  const tr = useTr()
  const { grid, text } = table
  const size = (rows: number) => counted(rows, tr('行'))
  const tell = (error: unknown) => showToast(tr(errorMessage(error)))

  const draw = async () => {
    const image = await renderTableImage(grid)
    onPicture(new File([image], tablePictureName(), { type: 'image/png' }))
  }
  // Unlike draw, it gets a failed import as a result with an error, not as a rejection.
  const importPastedTable = async () => {
    const made = await importTableToGroup(ctl, grid, { conv })
    if (made.error) showToast(made.error)
    // Compared with undefined because an empty message is a failure too: it shows no toast, but
    // must not go on to the success below.
    if (made.error !== undefined) return
    showToast(`${tr('已导入云表格')}「${made.title}」(${size(made.rows)})`)
    // Without a group there is nobody to tell, and the toast is enough.
    if (!conv) return
    const hint = tr('协作面板 › 群表格 可打开(可协同编辑)')
    onAnnounce?.(`📊 ${tr('已把表格导入云表格')}「${made.title}」,${hint}`)
  }
  // Returns a click handler, so nothing runs while rendering; an action must not count on the
  // sheet still being open.
  const choose = (action: () => void) => () => {
    close()
    action()
  }
  return (
    <Sheet
      title={tr('检测到表格')}
      note={`(${size(grid.length)} × ${columnCount(grid)} ${tr('列')})`}
      close={close}
    >
      <div className={styles.choices}>
        <Row
          icon="image"
          title={tr('转成图片发送')}
          leads="nowhere"
          onClick={choose(() => void draw().catch(tell))}
        />
        <Row
          icon="grid"
          title={tr(conv ? '导入云表格并挂到本群' : '导入我的云表格')}
          leads="nowhere"
          onClick={choose(() => void importPastedTable())}
        />
        <Row icon="copy" title={tr('粘为纯文本')} leads="nowhere" onClick={choose(() => onText(text))} />
      </div>
    </Sheet>
  )
}
