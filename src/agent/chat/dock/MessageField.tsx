import { type KeyboardEvent, type RefObject, useRef } from 'react'
import { AutoGrowField } from '#composer/AutoGrowField.tsx'
import { ComposerRow, ComposerSendButton, ComposerStopButton } from '#composer/ComposerCard.tsx'
import { ComposerEditor } from '#composer/ComposerEditor.tsx'
import { type ComposerField, getComposerText } from '#composer/composerText.ts'
import { isSendKey, useEnterSends } from '#composer/sendMode.ts'
import { useLineBreak } from '#composer/useLineBreak.ts'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { QuotePreview } from './QuotePreview.tsx'
import { useSkillPackages } from './useSkillPackages.ts'

/** The key code of every key press that an input method takes. */
const composingKeyCode = 229

interface Props {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  field: RefObject<ComposerField | null>
  disabled?: boolean
  paused?: boolean
}

export function MessageField({ ctl, chat, field, disabled, paused = false }: Props) {
  const tr = useTr()
  const { text, quote, attachments } = useStore(chat.draft)
  const running = useStore(chat.run, ({ running }) => running)
  const enterSends = useEnterSends()
  const isComposing = useRef(false)
  const skills = useSkillPackages({ ctl, chat, field, paused })

  const onKeyDown = (event: KeyboardEvent) => {
    const composing = isComposing.current || event.keyCode === composingKeyCode
    if (skills.onKeyDown(event, composing)) return
    if (!isSendKey(enterSends, event.nativeEvent, composing)) return
    event.preventDefault()
    void chat.send()
  }
  useLineBreak(field, () => {
    if (skills.open) skills.pick()
    else if (enterSends) void chat.send()
    return skills.open || enterSends
  })
  const usual = chat.binding.isPhone ? tr('想在这台手机上完成什么？') : tr('发消息给 Pemberlo')
  const hasContent = text.trim() !== '' || attachments.length > 0
  return (
    <>
      {skills.panel}
      {quote && <QuotePreview quote={quote} onRemove={() => chat.quote()} />}
      <ComposerRow>
        <AutoGrowField value={text} textareaRef={field}>
          <ComposerEditor
            inputRef={field}
            value={text}
            placeholder={running ? tr('可补充') : usual}
            disabled={disabled}
            enterKeyHint={enterSends ? 'send' : 'enter'}
            onDraft={(element) => {
              chat.draft.write(getComposerText(element))
              skills.syncSelection(element)
            }}
            onSelect={skills.syncSelection}
            onKeyDown={onKeyDown}
            onCompositionStart={() => {
              isComposing.current = true
            }}
            onCompositionEnd={() => {
              isComposing.current = false
            }}
          />
        </AutoGrowField>
        {!enterSends && hasContent && (
          <ComposerSendButton disabled={disabled} onPress={() => void chat.send()} />
        )}
        {running && <ComposerStopButton onPress={() => void chat.stop()} />}
      </ComposerRow>
    </>
  )
}
