/*
 * Renders a sheet with every attachment of a draft, as square tiles or as rows, and hands each tap
 * to the callbacks it was given. The items, the mode and whether the sheet is open belong to the
 * parent; the only state kept here is whether a first tap has armed the clear button. Both layouts
 * get the same actions for an item, so opening and removing work alike in them. While the
 * attachments are being sent the removal callback is left out, and without it neither layout draws
 * a remove button.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { DraftThumb } from '#media/cards/DraftThumb.tsx'
import { ellipsizeFileName } from '#shared/text/fileNameWidth.ts'
import { attachmentSizeText } from '#shared/text/sizes.ts'
import { announce } from '#ui/announce.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './AttachmentSheet.module.css'
import { AttachmentTile } from './AttachmentTile.tsx'
import { type AttachmentTileItem, extLabelOf, fileLook, uploadText } from './attachmentTiles.ts'

export type AttachmentSheetMode = 'grid' | 'list'

interface Props {
  items: readonly AttachmentTileItem[]
  /** It is being sent: nothing can be added or taken out. */
  busy: boolean | undefined
  /**
   * Also the name of the class that lays the items out, so each mode needs a class of the same
   * name in the stylesheet.
   */
  mode: AttachmentSheetMode
  onModeChange: (mode: AttachmentSheetMode) => void
  onClose: Close
  onRemove: (item: AttachmentTileItem) => void
  onOpenItem: (item: AttachmentTileItem, index: number) => void
  onAdd: () => void
  onClear: () => void
}

/** Everything that goes along with the text. Mounted it is open. */
export function AttachmentSheet(props: Props) {
  const { items, busy, mode, onModeChange, onClose, onRemove, onOpenItem, onAdd, onClear } = props
  const tr = useTr()
  // Nothing sets this back to false while the sheet is mounted; it is forgotten because closing
  // unmounts the sheet.
  const [armed, setArmed] = useState(false)
  const clear = () => {
    if (!armed) {
      setArmed(true)
      return announce(tr('再点一次清空'))
    }
    onClear()
    onClose()
  }
  return (
    <Sheet
      title={`${tr('全部附件')} · ${items.length}`}
      close={onClose}
      controls={
        <>
          <span className={styles.modes}>
            <Segments
              label={tr('全部附件')}
              options={[
                { value: 'grid', label: tr('方格') },
                { value: 'list', label: tr('列表') },
              ]}
              value={mode}
              onChange={onModeChange}
            />
          </span>
          <Button kind="text" onClick={onClose}>
            {tr('完成')}
          </Button>
        </>
      }
      actions={
        <>
          <Button size="tall" disabled={busy} onClick={onAdd}>
            {tr('继续添加')}
          </Button>
          <Button size="tall" disabled={busy} kind={armed ? 'danger' : 'plain'} onClick={clear}>
            {tr(armed ? '再点一次清空' : '清空')}
          </Button>
        </>
      }
    >
      <div className={styles[mode]}>
        {items.map((item, index) => {
          // Spreading `false` adds no property, so a busy sheet passes no `onRemove` at all. An
          // undefined `busy` counts as not busy.
          const actions = {
            onOpen: () => onOpenItem(item, index),
            ...(!busy && { onRemove: () => onRemove(item) }),
          }
          return mode === 'grid' ? (
            <AttachmentTile key={item.key} item={item} {...actions} />
          ) : (
            <AttachmentRow key={item.key} item={item} {...actions} />
          )
        })}
      </div>
    </Sheet>
  )
}

/** So much of a name fits beside its badge, in the narrow measure of `ellipsizeFileName`. */
const nameWidth = 30
const kinds = { image: '图片', video: '视频', file: '文件' }

interface RowProps {
  item: AttachmentTileItem
  onOpen: () => void
  onRemove?: () => void
}

/**
 * A picture with a thumb shows it in the badge; one without, like a video, falls back to an icon.
 * A file shows its extension there, on the ground of its type if that has one.
 */
function AttachmentRow({ item, onOpen, onRemove }: RowProps) {
  const tr = useTr()
  const { kind, name, thumb, size, uploading, error } = item
  const label = extLabelOf(item)
  // Falsy entries are filtered out before joining, so a finished upload leaves no trailing dot. An
  // error wins over an upload still marked as running: a file with both ends in '失败', while one
  // uploading at 37.6 ends in '38%'.
  const facts = [
    tr(kinds[kind]),
    attachmentSizeText(size),
    error ? tr('失败') : uploading && tr(uploadText(item)),
  ]
  return (
    <div className={styles.row}>
      <button type="button" className={styles.open} onClick={onOpen}>
        {kind === 'image' && thumb ? (
          <span className={styles.badge}>
            <DraftThumb url={thumb} />
          </span>
        ) : (
          <span className={styles.badge} style={kind === 'file' ? fileLook(label) : undefined}>
            {kind === 'file' ? label : <Icon name={kind === 'video' ? 'play' : 'image'} size={16} full />}
          </span>
        )}
        <span className={styles.text}>
          <span className={styles.name}>{name ? ellipsizeFileName(name, nameWidth) : tr('图片')}</span>
          <span className={styles.facts} data-error={error || undefined}>
            {facts.filter(Boolean).join(' · ')}
          </span>
        </span>
      </button>
      {onRemove && (
        <IconButton
          icon="close"
          size={12}
          label={tr('移除')}
          aria-description={name || undefined}
          data-once
          onClick={onRemove}
        />
      )}
    </div>
  )
}
