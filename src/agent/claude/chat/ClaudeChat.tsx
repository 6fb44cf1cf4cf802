/*
 * Holds one `ClaudeConversation` while it is mounted and draws what its stores say: thread, dock,
 * and the sheets for model, background tasks, files and trust. An effect starts the conversation
 * and stops it on leaving. The settings are a store of their own, which the conversation reads
 * when the first message makes a session. From then on the id is set, and the model sheet no
 * longer gets the settings to change.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { ConversationFrame } from '#agent/chat/ConversationFrame.tsx'
import { ChatCtlContext } from '#agent/render/contexts.ts'
import { type ComposerField, writeOn } from '#composer/composerText.ts'
import { FileBrowserPage } from '#hosts/folders/FileBrowserPage.tsx'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import { lastFolderName } from '#shared/files/paths.ts'
import { Chip } from '#ui/kit/Chip.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Strip } from '#ui/kit/Strip.tsx'
import { useBackHandler } from '#ui/layers/back.ts'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import { useStore } from '#ui/useStore.ts'
import { type ClaudeRuntime, type ClaudeSession, claudeRuntimeLabel } from '../claudeSession.ts'
import { ClaudeModelSheet } from '../settings/ClaudeModelSheet.tsx'
import { ClaudeSettings } from '../settings/ClaudeSettings.ts'
import { TrustSheet } from '../settings/TrustSheet.tsx'
import { BackgroundTasksSheet } from './BackgroundTasksSheet.tsx'
import { withBackgroundTaskPrompt } from './backgroundTaskPrompt.ts'
import styles from './ClaudeChat.module.css'
import { ClaudeConversation } from './ClaudeConversation.ts'
import { ClaudeDock } from './ClaudeDock.tsx'
import { ClaudeThread } from './ClaudeThread.tsx'
import { turnsGoOn } from './turnsGoOn.ts'

interface Props {
  ctl: MultiNodeController
  /** The computer that has the session, whichever is selected. */
  host: HostRow
  /** None for a new one: the first message makes it, and this chat goes on with it. */
  sessionId?: string
  /** With what the session works, as far as its list knows. */
  listed?: ClaudeRuntime
  /**
   * Read only when the conversation is made. Later the folder comes from the chat's own view,
   * where the computer's answer may replace it.
   */
  initialCwd: string
  onBack: () => void
  /**
   * Called when the first message has made the session, not for a chat that was opened with a
   * `sessionId`.
   */
  onCreated?: (session: ClaudeSession) => void
}

/** The chat of one native session, which stays the same for the life of the screen. */
export function ClaudeChat({ ctl, host, sessionId, listed, initialCwd, onBack, onCreated }: Props) {
  const tr = useTr()
  const { device } = host
  const [settings] = useState(() => new ClaudeSettings(device))
  // Made once, so the `sessionId` that arrives as a prop after `onCreated` doesn't replace the
  // running conversation, which knows the id already. `settings.snapshot` is passed as a function
  // and called when the session is created: a model chosen after opening the chat still counts.
  const [chat] = useState(
    () => new ClaudeConversation(ctl, { device, sessionId, cwd: initialCwd }, settings.snapshot),
  )
  const [position] = useState(() => new ThreadPosition(() => performance.now()))
  const browsing = useOver()
  const choosingModel = useOver()
  const reading = useOver()
  const field = useRef<ComposerField>(null)
  const reach = useController(ctl, (ctl) => ctl.reachOf(device))
  const { id, cwd, session, models, canWrite } = useStore(chat)
  // While this is true, the first message waits in `trust.ensure`. Either answer of the trust
  // sheet lets it go on, and a refusal gives the message back.
  const asksTrust = useStore(chat.trust, ({ isAsking }) => isAsking)
  // What a new session is to work with; it is shown only as long as neither the session nor the
  // list says otherwise.
  const chosen = useStore(settings)

  // An effect event calls the latest `onCreated` without being a dependency. `ClaudeCodeScreen`
  // passes a new function on each render; as a dependency that would stop and start the
  // conversation each time, and stopping answers an open trust question with no.
  const created = useEffectEvent((session: ClaudeSession) => onCreated?.(session))
  useEffect(() => {
    const stops = [
      chat.start(),
      chat.onSent(() => position.scrollToBottom()),
      chat.onCreated((session) => created(session)),
    ]
    // The first of these closes the conversation: it begins no further message, while a turn that
    // has left goes on without it. A session that is made after this is no longer reported to
    // `onCreated`.
    return () => {
      for (const stop of stops) stop()
    }
  }, [chat, position])
  useBackHandler(() => {
    // Going back leaves a running turn alone where `turnsGoOn` holds for the host's version, and
    // stops it otherwise.
    if (chat.run.snapshot().running && !turnsGoOn(host.version)) chat.run.stop()
    return false
  })

  const insertPrompt = (close: Close) => {
    const { draft } = chat.outbox.snapshot()
    // Rewrites the draft from its current text, so what the user has already typed is handed to
    // the function that adds the prompt.
    draft.write(withBackgroundTaskPrompt(draft.snapshot().text))
    // Applies the closing before the next line runs; otherwise the composer would be addressed
    // while the sheet is still rendered as open.
    flushSync(close)
    writeOn(field.current)
  }
  // Falls back to the whole path when no last name can be taken from it. With an empty path the
  // title ends at 'Claude' and the note is left out.
  const folder = lastFolderName(cwd) ?? cwd
  // One source is taken as a whole, not field by field: a loaded session without a model doesn't
  // borrow the model of `listed`. For a new chat the first two are undefined, so the chosen
  // settings show.
  const runtime = session ?? listed ?? chosen
  const runtimeLabel = claudeRuntimeLabel(runtime, tr)
  return (
    <ChatCtlContext value={ctl}>
      <ConversationFrame>
        <PageHeader
          onBack={onBack}
          title={id === undefined ? tr('新建 Claude 对话') : session?.title || folder || 'Claude'}
          note={folder && <span title={cwd}>{folder}</span>}
          actions={
            <IconButton
              icon="folder"
              label={tr('文件收发')}
              title={tr('收发文件 / 新建文件夹')}
              onClick={() => browsing.open(true)}
            />
          }
        >
          <div className={styles.controls}>
            <Strip>
              <Chip
                chevron
                aria-haspopup="dialog"
                title={tr('Claude 模型与推理')}
                onClick={() => choosingModel.open(true)}
              >
                <span className={styles.model}>{runtimeLabel}</span>
              </Chip>
              {canWrite && (
                <Chip aria-haspopup="dialog" title={tr('后台任务须知')} onClick={() => reading.open(true)}>
                  {tr('后台任务')}
                </Chip>
              )}
            </Strip>
          </div>
        </PageHeader>
        <ClaudeThread chat={chat} position={position} reach={reach} />
        <ClaudeDock ctl={ctl} chat={chat} field={field} reach={reach} />
        <Opened over={choosingModel}>
          {(_, close) => (
            <ClaudeModelSheet
              models={models}
              runtime={runtime}
              settings={id === undefined ? settings : undefined}
              close={close}
            />
          )}
        </Opened>
        <Opened over={reading}>
          {(_, close) => <BackgroundTasksSheet onInsert={() => insertPrompt(close)} close={close} />}
        </Opened>
        <Opened over={browsing}>
          {(_, close) => (
            <FileBrowserPage ctl={ctl} computerId={device} defaultCwd={cwd} browseOnly onCancel={close} />
          )}
        </Opened>
        {asksTrust && (
          <TrustSheet
            cwd={cwd}
            onTrust={() => chat.trust.answer(true)}
            onCancel={() => chat.trust.answer(false)}
          />
        )}
      </ConversationFrame>
    </ChatCtlContext>
  )
}
