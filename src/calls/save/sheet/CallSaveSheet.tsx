/*
 * Shows the saving of the current account's calls above every screen. AccountSaves turns the queue
 * into a view, chipOf makes one line of it, and a tap on the chip opens SaveList with the same
 * view. Orders go the other way, from the buttons straight to the queue, and their effect comes
 * back through the store.
 */
import { type ReactNode, useContext, useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { openLayers } from '#ui/layers/openLayers.ts'
import { tellNews } from '#ui/tellNews.ts'
import { useStore } from '#ui/useStore.ts'
import { makeRoom } from '../../ui/view/makeRoom.ts'
import { useFloatingCallPosition } from '../../ui/view/useFloatingCallPosition.ts'
import { VoiceCallContext } from '../../ui/voiceCall.ts'
import { type CallSaveQueue, callSaveQueue } from '../CallSaveQueue.ts'
import { callSaveAccount } from '../callSaveAccount.ts'
import { AccountSaves, type WatchedQueue } from './AccountSaves.ts'
import styles from './CallSaveSheet.module.css'
import { chipOf } from './chipText.ts'
import { SaveList } from './SaveList.tsx'
import { callSaveNoteText } from './saveTexts.ts'

/**
 * One function for good, not one per render: React would detach and attach a new ref each time.
 */
const makeRoomForChip = makeRoom(56)

interface Props {
  ctl: MultiNodeController
  queue?: WatchedQueue & Pick<CallSaveQueue, 'abandon' | 'dismissNote' | 'retry'>
}

/** How the saving of calls goes: a chip over every screen, and the sheet that it opens. */
export function CallSaveSheet({ ctl, queue = callSaveQueue }: Props) {
  // The account is the key, so a change of account throws away the store, the news and the open
  // sheet of the one before.
  const account = useController(ctl, callSaveAccount)
  return <Saves key={account} ctl={ctl} account={account} queue={queue} />
}

function Saves({ ctl, account, queue }: Required<Props> & { account: string }) {
  const tr = useTr()
  // Made once per mount; a later change of queue would go unnoticed, while a change of account
  // mounts anew.
  const [saves] = useState(() => new AccountSaves(queue, account, systemClock))
  const view = useStore(saves)
  const list = useOver()
  // While the tone is busy, the text's span keeps one key and has no news ref, so percentages pass
  // in silence. Otherwise the text is the key: new words mount a new span, and tellNews gets it.
  const chip = chipOf(view, tr)
  // News of a saved call counts too, which keeps an open sheet there until that news ends.
  const isUnderWay = chip !== undefined
  // What begins later isn't what was looked at.
  useEffect(() => {
    if (!isUnderWay) list.clear()
  }, [list, isUnderWay])
  // Stands below the hooks, as they must run in every render. Notes alone are enough to show
  // something, without a chip.
  if (!chip && view.notes.length === 0) return null
  return (
    <>
      <Floating>
        {view.notes.length > 0 && (
          <ul ref={tellNews} className={styles.notes} role="status">
            {view.notes.map((note) => (
              <li key={note.callId}>
                <p>{callSaveNoteText(note, tr)}</p>
                <Button size="small" onClick={() => queue.dismissNote(note.callId)}>
                  {tr('知道了')}
                </Button>
              </li>
            ))}
          </ul>
        )}
        {chip && (
          <button
            ref={makeRoomForChip}
            type="button"
            className={styles.chip}
            data-tone={chip.tone}
            onClick={() => list.open(true)}
          >
            {chip.tone === 'busy' ? <Spinner /> : <i className={styles.dot} />}
            <span
              key={chip.tone === 'busy' ? '' : chip.text}
              ref={chip.tone === 'busy' ? undefined : tellNews}
              className={styles.text}
            >
              {chip.text}
            </span>
          </button>
        )}
      </Floating>
      <Opened over={list}>
        {(_, close) => (
          <SaveList
            view={view}
            close={close}
            retry={(callId) => queue.retry(ctl, callId)}
            abandon={(callId) => queue.abandon(ctl, callId)}
          />
        )}
      </Opened>
    </>
  )
}

/** Above the page's composer or tab bar. */
function Floating({ children }: { children: ReactNode }) {
  // Rendered into the body, so that no parent's clipping or stacking holds it back; the data
  // attributes tell the styles what else is on the screen.
  const { bottom } = useFloatingCallPosition()
  // Only the topmost layer counts: a sheet with a dialog over it doesn't set this.
  const isUnderSheet = useStore(openLayers, ({ layers }) => layers.at(-1)?.kind === 'sheet')
  // Outside a call provider there may be no context, which counts as no call.
  const isCalling = useContext(VoiceCallContext)?.active
  return createPortal(
    <div
      ref={ignoreEarlyTaps}
      className={styles.place}
      data-above-dialogs
      data-under={isUnderSheet || undefined}
      data-beside-call={isCalling || undefined}
      style={{ bottom }}
    >
      {children}
    </div>,
    document.body,
  )
}
