import { type ReactNode, type RefObject, useSyncExternalStore } from 'react'
import { ComposerCard } from '#composer/ComposerCard.tsx'
import type { ComposerField } from '#composer/composerText.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { getKeyboardState, subscribeKeyboardState } from '#ui/keyboard.ts'
import { useComposerUnderlay } from '#ui/thread/composerUnderlay.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { AssistantRequest } from './AssistantRequest.tsx'
import styles from './ComposerDock.module.css'
import { ComposerNotices } from './ComposerNotices.tsx'
import { MessageField } from './MessageField.tsx'
import { RunFooter } from './RunFooter.tsx'
import { SlashMenu, useSlashMenu } from './SlashMenu.tsx'

interface Props {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  field: RefObject<ComposerField | null>
  /** Nothing can be written just now. */
  disabled?: boolean
  paused?: boolean
  /** The tab bar, while it belongs under the composer. */
  bottom?: ReactNode
}

/** The one thing that floats at the bottom: what the assistant asks, the composer and the tabs, on one card. */
export function ComposerDock({ ctl, chat, field, disabled, paused, bottom }: Props) {
  const underlay = useComposerUnderlay(Boolean(bottom) && !paused)
  const isKeyboardUp = useSyncExternalStore(subscribeKeyboardState, () => getKeyboardState().open)
  const hasRequest = useStore(chat.run, ({ asks }) => Boolean(asks.permission || asks.question))
  const hasNotice = useStore(chat.notices, ({ composer, screen }) => Boolean(composer || screen))
  const isUnsafe = useStore(chat.draft, ({ isUnsafe }) => Boolean(isUnsafe))
  const menu = useSlashMenu(chat)
  const isJoined = hasRequest || hasNotice || isUnsafe || Boolean(menu) || (Boolean(bottom) && !isKeyboardUp)
  return (
    <div className={`agent-chat-dock ${styles.dock}`}>
      <div className={styles.card} data-joined={isJoined || undefined}>
        {menu && !disabled && <SlashMenu chat={chat} menu={menu} />}
        <ComposerNotices chat={chat} />
        <AssistantRequest chat={chat} />
        <ComposerCard cardRef={underlay} joined={isJoined}>
          <MessageField ctl={ctl} chat={chat} field={field} disabled={disabled} paused={paused} />
        </ComposerCard>
        {bottom}
      </div>
      {!paused && <RunFooter chat={chat} />}
    </div>
  )
}
