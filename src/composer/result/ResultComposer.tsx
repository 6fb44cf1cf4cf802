import { type DragEvent, useImperativeHandle, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useTr } from '#i18n/locale.ts'
import { useInterruptedPhoto } from '#media/capture/camera/useInterruptedPhoto.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { AttachmentShelf } from '../attachments/AttachmentShelf.tsx'
import type { AttachmentTileItem } from '../attachments/attachmentTiles.ts'
import { isImageFile, takePastedFiles } from '../attachments/takeFiles.ts'
import { ComposerCard, ComposerSendButton } from '../ComposerCard.tsx'
import { type ComposerField, setComposerCaret, writeOn } from '../composerText.ts'
import { preventButtonFocusSteal } from '../preventButtonFocusSteal.ts'
import { useEnterSends } from '../sendMode.ts'
import { PlusTray } from '../tray/PlusTray.tsx'
import { FailedUpload, ReplyBanner } from './ResultBanners.tsx'
import styles from './ResultComposer.module.css'
import { ResultRow } from './ResultRow.tsx'
import type { ComposerAttachment, ResultComposerProps } from './resultComposerProps.ts'
import { trayItems } from './trayItems.ts'

const tileOf = ({ key, item, percent, ready, error }: ComposerAttachment): AttachmentTileItem => ({
  ...item,
  key,
  kind: item.kind ?? 'file',
  pct: percent,
  uploading: !ready && error === undefined,
  error: error !== undefined,
})

/** A whole composer whose owner holds the text, the files and what becomes of them. */
export function ResultComposer(props: ResultComposerProps) {
  const { draft, busy, canSend, attachments, attachmentsEnabled, imagesOnly, reply } = props
  const tr = useTr()
  const enterSends = useEnterSends()
  const field = useRef<ComposerField>(null)
  const [voiceMode, setVoiceMode] = useState(false)
  const [tray, setTray] = useState(false)
  useImperativeHandle(props.editor, () => ({
    focus: (caret) => {
      flushSync(() => setVoiceMode(false))
      writeOn(field.current)
      if (caret !== undefined && field.current) setComposerCaret(field.current, caret)
    },
  }))
  useInterruptedPhoto(props.place, (photo) => props.add([photo]))

  const canTalk = attachmentsEnabled && !props.disableVoice
  const takesFiles = attachmentsEnabled && !busy
  const add = (files: readonly File[]) => {
    if (!takesFiles || files.length === 0) return
    const wanted = files.filter((file) => !imagesOnly || isImageFile(file))
    if (wanted.length) props.add(wanted)
    else props.fail('仅支持发送图片')
  }
  const drop = (event: DragEvent) => {
    const { files } = event.dataTransfer
    if (!takesFiles || files.length === 0) return
    event.preventDefault()
    add([...files])
  }
  const allowDrop = (event: DragEvent) => {
    if (takesFiles && event.dataTransfer.types.includes('Files')) event.preventDefault()
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: files can be dropped anywhere on it
    <div
      className={styles.composer}
      onDragOver={allowDrop}
      onDrop={drop}
      onPaste={(event) => takesFiles && add(takePastedFiles(event))}
    >
      {props.mentions}
      <ComposerCard
        tray={
          attachmentsEnabled && (
            <PlusTray
              open={tray && !busy}
              onClose={() => setTray(false)}
              items={trayItems({ ...props, add }, tr)}
              label={tr('更多')}
            />
          )
        }
      >
        <AttachmentShelf
          items={attachments.map(tileOf)}
          busy={busy}
          onRemove={({ key }) => props.remove(key)}
          onClear={() => {
            for (const { key } of attachments) props.remove(key)
          }}
          onAdd={() => setTray(true)}
        >
          {!busy && enterSends && isBlank(draft) && (
            <ComposerSendButton disabled={!canSend} onPress={props.send} />
          )}
          {!busy && !enterSends && (
            <IconButton
              icon="plus"
              size={20}
              label={tr('继续添加')}
              onMouseDown={preventButtonFocusSteal}
              onClick={() => setTray(true)}
            />
          )}
        </AttachmentShelf>
        {attachments.map(({ key, item, error }) =>
          error === undefined ? null : (
            <FailedUpload
              key={key}
              name={item.name}
              error={error}
              onRetry={busy ? undefined : () => props.retry(key)}
            />
          ),
        )}
        {reply && <ReplyBanner reply={reply} disabled={busy} onRemove={props.clearReply} />}
        <ResultRow
          {...props}
          field={field}
          enterSends={enterSends}
          canTalk={canTalk}
          voiceMode={canTalk && voiceMode}
          onVoiceMode={setVoiceMode}
          tray={tray}
          onTray={setTray}
          onRecording={(recording) => props.add([recording])}
        />
      </ComposerCard>
    </div>
  )
}
