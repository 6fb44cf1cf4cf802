/*
 * Draws the foot of a Claude session: error and draft warning first, then what the agent asks,
 * then either the composer or a note on why nothing can be written. It reads three stores: the
 * conversation for its state, its run for the turn and the open request, and its outbox for the
 * draft. Pictures dropped on the conversation and those handed up by the field take the same path
 * into the chat. The footer combines the run with the reach of the computer.
 */
import { type RefObject, useContext, useRef } from 'react'
import { Dock, DockCard } from '#agent/chat/dock/Dock.tsx'
import { DockFooter } from '#agent/chat/dock/DockFooter.tsx'
import { DockNote } from '#agent/chat/dock/DockNote.tsx'
import { draftWarning } from '#agent/chat/dock/draftWarning.ts'
import { isImageFile } from '#composer/attachments/takeFiles.ts'
import { useFileDrop } from '#composer/attachments/useFileDrop.ts'
import { ComposerCard } from '#composer/ComposerCard.tsx'
import type { ComposerField } from '#composer/composerText.ts'
import { useTr } from '#i18n/locale.ts'
import type { HostReach, MultiNodeController } from '#relay/multiNodeController.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { useComposerUnderlay } from '#ui/thread/composerUnderlay.ts'
import { useStore } from '#ui/useStore.ts'
import { awayText } from './awayText.ts'
import { ClaudeAsk } from './ClaudeAsk.tsx'
import type { ClaudeConversation } from './ClaudeConversation.ts'
import { ClaudeField } from './ClaudeField.tsx'
import { addClaudePictures, chooseClaudePicture } from './claudePictures.ts'

interface Props {
  ctl: Pick<MultiNodeController, 'httpAuth'>
  chat: ClaudeConversation
  /**
   * The request card and the composer share this one ref, so both work with the same input.
   */
  field: RefObject<ComposerField | null>
  reach: HostReach
}

/** What the agent asks, and where the user writes; a session that can only be read says why. */
export function ClaudeDock({ ctl, chat, field, reach }: Props) {
  const tr = useTr()
  const shown = useContext(PaneActiveContext)
  const underlay = useComposerUnderlay()
  const { canWrite, isLoaded, session, error } = useStore(chat)
  const { running, request } = useStore(chat.run)
  // The inner subscription follows which draft the outbox holds, because moving a new chat to its
  // session swaps the draft. The outer one follows changes within that draft.
  const warning = useStore(
    useStore(chat.outbox, ({ draft }) => draft),
    draftWarning,
  )
  const dock = useRef<HTMLDivElement>(null)
  // Files that aren't images are left out here, so both callers can pass on whatever they were
  // given.
  const addImages = (files: readonly File[]) => {
    if (canWrite) addClaudePictures(chat, files.filter(isImageFile), ctl.httpAuth())
  }
  useFileDrop({ dock, conversation: '.agent-chat', disabled: !canWrite, onFiles: addImages })

  const isJoined = Boolean(error || warning || request)
  // A run may still count as running when the line is gone, so it only shows as working while the
  // computer is there.
  const isWorking = running && reach === 'there'
  // That the phone itself has no connection is told above all pages.
  const state = reach === 'away' ? awayText.away : isWorking ? '正在工作' : '随时提问'
  // Chosen on every render, but shown only when the chat can't be written to and its session is
  // known.
  const viewOnly =
    session?.source === 'desktop-sandbox'
      ? '这是 Claude Desktop 沙箱会话，目前支持查看但不能外部续聊。'
      : '原项目路径不存在，目前仅支持查看。'
  return (
    <Dock ref={dock}>
      <DockCard joined={isJoined || !canWrite}>
        {error && (
          <DockNote alarming>
            <button type="button" title={tr('关闭')} onClick={() => chat.complain()}>
              {tr(error)}
            </button>
          </DockNote>
        )}
        {warning && <DockNote alarming>{tr(warning)}</DockNote>}
        <ClaudeAsk run={chat.run} field={field} />
        {canWrite ? (
          <ComposerCard cardRef={underlay} joined={isJoined}>
            <ClaudeField
              chat={chat}
              field={field}
              onImages={addImages}
              onAlbum={() => chooseClaudePicture(chat, ctl.httpAuth())}
            />
          </ComposerCard>
        ) : (
          <div ref={underlay}>{session && <DockNote>{tr(viewOnly)}</DockNote>}</div>
        )}
      </DockCard>
      {shown && (
        <DockFooter isWorking={isWorking}>
          {(canWrite || (isLoaded && reach === 'away')) && tr(state)}
        </DockFooter>
      )}
    </Dock>
  )
}
