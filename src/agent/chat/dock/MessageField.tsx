import type { ClipboardEvent, KeyboardEvent, ReactNode, RefObject } from 'react'
import { AutoGrowField } from '#composer/AutoGrowField.tsx'
import { AttachmentShelf } from '#composer/attachments/AttachmentShelf.tsx'
import type { AttachmentTileItem } from '#composer/attachments/attachmentTiles.ts'
import { takePastedFiles } from '#composer/attachments/takeFiles.ts'
import { ComposerRow, ComposerSendButton, ComposerStopButton } from '#composer/ComposerCard.tsx'
import { ComposerEditor } from '#composer/ComposerEditor.tsx'
import { type ComposerField, getComposerText } from '#composer/composerText.ts'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { isSendKey, useEnterSends } from '#composer/sendMode.ts'
import { type PastedTable, pastedTable } from '#composer/tables/pastedTable.ts'
import { PlusButton } from '#composer/tray/PlusButton.tsx'
import { useComposition } from '#composer/useComposition.ts'
import { useLineBreak } from '#composer/useLineBreak.ts'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { announce } from '#ui/announce.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { isActiveFusion } from '../session/FusionSettings.ts'
import { draftTile, fileTile } from './draftTiles.ts'
import { PlaceInDraft } from './PlaceInDraft.tsx'
import { QuotePreview } from './QuotePreview.tsx'
import { useSkillPackages } from './useSkillPackages.ts'

interface Props {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  field: RefObject<ComposerField | null>
  disabled?: boolean
  paused?: boolean
  isTrayOpen: boolean
  onTray: (open: boolean) => void
  /** Switches between typing and talking. */
  voiceToggle?: ReactNode
  /** Stands in the place of the field while somebody talks. */
  talk?: ReactNode
  /** What was pasted. */
  onFiles: (files: readonly File[]) => void
  onTable: (table: PastedTable) => void
}

export function MessageField(props: Props) {
  const { ctl, chat, field, disabled, paused = false, isTrayOpen, onTray, talk } = props
  const tr = useTr()
  const { text, quote, attachments, files = [], place } = useStore(chat.draft)
  const running = useStore(chat.run, ({ running }) => running)
  const isFusion = useStore(chat.fusion, ({ saved }) => isActiveFusion(saved))
  const enterSends = useEnterSends()
  const composition = useComposition()
  const isOff = paused || disabled === true || Boolean(talk)
  const skills = useSkillPackages({ ctl, chat, field, isOff })

  const onKeyDown = (event: KeyboardEvent) => {
    const composing = composition.takes(event)
    if (skills.onKeyDown(event, composing)) return
    if (!isSendKey(enterSends, event.nativeEvent, composing)) return
    event.preventDefault()
    void chat.send()
  }
  useLineBreak(field, !talk, () => {
    if (skills.pick()) return true
    if (enterSends) void chat.send()
    return enterSends
  })
  // Its note comes among the messages, where nobody hears it.
  const stop = async () => {
    if (await chat.stop()) announce(tr('已停止'))
  }
  const paste = (event: ClipboardEvent) => {
    const table = pastedTable(event.clipboardData)
    if (table) {
      event.preventDefault()
      return props.onTable(table)
    }
    const files = takePastedFiles(event)
    if (files.length > 0) props.onFiles(files)
  }
  const usual = chat.binding.isPhone ? tr('想在这台手机上完成什么？') : tr('发消息给 Pemberlo')
  const hasText = text.trim() !== ''
  const hasMore = attachments.length > 0 || files.some(({ error }) => !error) || place !== undefined
  const sends = !enterSends && !isTrayOpen && !talk && (hasText || hasMore)
  const send = (
    <ComposerSendButton disabled={disabled || !(hasText || hasMore)} onPress={() => void chat.send()} />
  )
  const tiles = [...attachments.map(draftTile), ...files.map(fileTile)]
  const remove = (gone: readonly AttachmentTileItem[]) => {
    const keys = gone.map(({ key }) => key)
    chat.draft.detach(
      attachments.filter((item) => keys.includes(draftTile(item).key)).map(({ image }) => image),
    )
    chat.draft.removeFiles(keys)
  }
  return (
    <>
      {skills.panel}
      <AttachmentShelf
        items={tiles}
        busy={disabled}
        onRemove={(tile) => remove([tile])}
        onClear={() => remove(tiles)}
        onAdd={() => onTray(true)}
      >
        {enterSends && !hasText && send}
        {!enterSends && (
          <IconButton
            icon="plus"
            label={tr('继续添加')}
            disabled={disabled}
            onMouseDown={preventButtonFocusSteal}
            onClick={() => onTray(true)}
          />
        )}
      </AttachmentShelf>
      {place && (
        <PlaceInDraft place={place} onRemove={() => chat.draft.point()}>
          {enterSends && !hasText && tiles.length === 0 && send}
        </PlaceInDraft>
      )}
      {quote && <QuotePreview quote={quote} onRemove={() => chat.quote()} />}
      <ComposerRow>
        {props.voiceToggle}
        {talk || (
          <AutoGrowField value={text} textareaRef={field}>
            <ComposerEditor
              inputRef={field}
              value={text}
              placeholder={running ? tr('可补充') : usual}
              disabled={disabled}
              attached={attachments.length > 0}
              enterKeyHint={enterSends ? 'send' : 'enter'}
              onDraft={(element) => {
                chat.draft.write(getComposerText(element))
                skills.syncSelection(element)
              }}
              onSelect={skills.syncSelection}
              onKeyDown={onKeyDown}
              onPaste={paste}
              {...composition.handlers}
            />
          </AutoGrowField>
        )}
        {sends ? (
          send
        ) : (
          <PlusButton
            open={isTrayOpen}
            fusion={isFusion}
            title={tr('命令 / 图片 / 融合')}
            disabled={disabled}
            onToggle={() => onTray(!isTrayOpen)}
          />
        )}
        {running && <ComposerStopButton onPress={() => void stop()} />}
      </ComposerRow>
    </>
  )
}
