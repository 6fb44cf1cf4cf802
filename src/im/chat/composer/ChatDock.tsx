import type { ReactNode } from 'react'
import { AutoGrowField } from '#composer/AutoGrowField.tsx'
import { ComposerCard, ComposerRow, ComposerSendButton } from '#composer/ComposerCard.tsx'
import { ComposerEditor } from '#composer/ComposerEditor.tsx'
import { getComposerText } from '#composer/composerText.ts'
import { isSendKey, useEnterSends } from '#composer/sendMode.ts'
import { useComposition } from '#composer/useComposition.ts'
import { useTr } from '#i18n/locale.ts'
import { useComposerUnderlay } from '#ui/thread/composerUnderlay.ts'
import { useStore } from '#ui/useStore.ts'
import { submitComposer } from '../../data/send/submitComposer.ts'
import { useComposer, useVisit } from '../ChatContext.ts'
import styles from './ChatDock.module.css'

interface Props {
  /** Strips of the page, over everything else in the card. */
  above?: ReactNode
  /** What stands in place of the field, where nothing can be written. */
  children?: ReactNode
}

/** What stands at the bottom of a chat. */
export function ChatDock({ above, children }: Props) {
  const tr = useTr()
  const visit = useVisit()
  const composer = useComposer()
  const { text } = useStore(composer)
  const enterSends = useEnterSends()
  const composition = useComposition()
  const underlay = useComposerUnderlay()
  const send = () => void submitComposer(visit.messaging, visit.conv)
  return (
    <div ref={underlay} className={`im-composer ${styles.dock}`}>
      <ComposerCard tray={above}>
        {children || (
          <ComposerRow>
            <AutoGrowField value={text} textareaRef={visit.field}>
              <ComposerEditor
                inputRef={visit.field}
                value={text}
                placeholder={tr('发消息…')}
                enterKeyHint={enterSends ? 'send' : 'enter'}
                onDraft={(field) => composer.write(getComposerText(field))}
                onKeyDown={(event) => {
                  if (!isSendKey(enterSends, event.nativeEvent, composition.takes(event))) return
                  event.preventDefault()
                  send()
                }}
                {...composition.handlers}
              />
            </AutoGrowField>
            <ComposerSendButton disabled={!text.trim()} onPress={send} />
          </ComposerRow>
        )}
      </ComposerCard>
    </div>
  )
}
