/*
 * Shows an archived conversation read only, newest page first, with older pages added on request.
 * An `ArchivedSession` fetches and holds the pages, and the component draws its snapshots.
 * `ThreadPosition` is told before a change is drawn and again afterwards, so that what is in sight
 * stays put.
 */
import { useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'
import { useTr } from '#i18n/locale.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { isCarriedMessage } from '#shared/transcript/userTurns.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import { useRetries } from '#ui/useRetries.ts'
import { delegationStoreFor } from '../delegations/DelegationStore.ts'
import { DelegationStoreContext } from '../delegations/useDelegationLookup.ts'
import { ChatCtlContext } from '../render/contexts.ts'
import { TranscriptMessage } from '../render/TranscriptMessage.tsx'
import styles from './ArchivedAssistantSession.module.css'
import { ArchivedSession } from './ArchivedSession.ts'

interface Props {
  ctl: MultiNodeController
  /** The computer that keeps it. */
  host: string
  id: string
  onBack: () => void
}

/** An earlier conversation with the assistant, to be read only. */
export function ArchivedAssistantSession({ ctl, host, id, onBack }: Props) {
  const tr = useTr()
  // Made once per mount and bound to the first `id` and `host`; showing another conversation takes
  // a new mount.
  const [session] = useState(() => new ArchivedSession(id, computerOf(ctl, host, 'workspace').command))
  const delegations = useController(ctl, delegationStoreFor)
  const page = useRef<HTMLDivElement>(null)
  const [position] = useState(() => new ThreadPosition(() => performance.now()))
  const { record, loading, error } = useSyncExternalStore(session.subscribe, session.snapshot)
  useEffect(() => {
    void session.load()
    // An answer that arrives after unmounting is dropped. `end` isn't final: if the effect runs
    // again, `load` starts a fresh request on the same session.
    return () => session.end()
  }, [session])
  useEffect(() => {
    position.attach(page.current!)
    position.leaveEnd()
    // Tells whether a record was there before the current change, which the snapshot no longer
    // shows once the listener runs. The first page therefore isn't held, since nothing was drawn
    // yet; later changes are.
    let isRead = false
    return session.subscribe(() => {
      // What is drawn by now stays where it is.
      if (isRead) position.holdPlace()
      isRead = session.snapshot().record !== undefined
    })
  }, [session, position])
  // A layout effect runs after the DOM has changed but before painting, so a correction isn't seen
  // as a jump. The record, the loading state and the error all alter the height.
  useLayoutEffect(() => position.resized(), [position, record, loading, error])
  // Retries by itself only while there is nothing to show. If an older page fails, the button in
  // the notice repeats it.
  useRetries(!record && error !== undefined, session.load)

  // Left out of the drawing only. The record stays whole, and paging goes by `msgOffset`, not by
  // the number of messages drawn.
  const messages = record?.messages.filter((message) => !message.wireOnly && !isCarriedMessage(message))
  return (
    <div ref={page} className={styles.page}>
      <PageHeader title={record?.title || tr('助理会话')} backLabel={tr('回到主对话')} onBack={onBack} />
      <div className={styles.thread}>
        {loading && !record && <ConversationSkeleton transcript />}
        {error && (
          <Notice tone="danger">
            {tr(error)}
            <Button size="small" icon="refresh" onClick={() => void session.load()}>
              {tr('重试')}
            </Button>
          </Notice>
        )}
        {record && record.msgOffset > 0 && (
          <Button kind="text" size="small" busy={loading} onClick={() => void session.loadEarlier()}>
            {tr('查看更早的')}
          </Button>
        )}
        <ChatCtlContext value={ctl}>
          <DelegationStoreContext value={delegations}>
            {messages?.map((message) => (
              <TranscriptMessage key={message.id} message={message} />
            ))}
          </DelegationStoreContext>
        </ChatCtlContext>
      </div>
    </div>
  )
}
