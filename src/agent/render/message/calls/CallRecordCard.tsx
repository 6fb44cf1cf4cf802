/*
 * Draws the record of a finished call from its message text. parseCallRecord splits the text into
 * head, transcript, notes, status and media line, and each has its own place on the card. The
 * state of saving comes from a hook beside it and takes precedence over the status written in the
 * text. Transcript keeps its own fold state and lets a long list grow in steps.
 */
import { useContext, useState } from 'react'
import { ChatCtlContext } from '#agent/render/contexts.ts'
import { isLongTranscript, parseCallRecord, parseTranscriptTurns } from '#calls/engine/callRecord.ts'
import { callSaveAccount } from '#calls/save/callSaveAccount.ts'
import { isCallSaveFailed, useCallRecordSaveNote } from '#calls/save/sheet/callRecordSaveNote.ts'
import { useTr } from '#i18n/locale.ts'
import { assistantNameText } from '#shared/hosts/sessionColleague.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import { ReplyBody } from '../ReplyBody.tsx'
import { CallLines } from './CallLines.tsx'
import styles from './calls.module.css'
import { FoldButton } from './FoldButton.tsx'
import { recordHeadText, recordNoteText, recordStatusText } from './recordTexts.ts'
import { untoldTaskText } from './untoldTaskText.ts'

const foldedTurns = 3

interface Props {
  text: string
  messageId: string
}

/** A call that is over: what was said, and its recording as soon as the computer has it. */
export function CallRecordCard({ text, messageId }: Props) {
  const tr = useTr()
  const ctl = useContext(ChatCtlContext)
  // The hook is called even without a chat control, since React needs the same hooks in each
  // render.
  const saving = useCallRecordSaveNote(ctl ? callSaveAccount(ctl) : '', messageId)
  const { head, transcript, mediaLine, status, notes } = parseCallRecord(text)
  const isFailed = isCallSaveFailed(saving, status.kind)
  // A live saving note comes first. Without one, a landed recording needs no line, and other
  // states show the translated status from the text.
  const state = saving?.text ?? (status.kind === 'landed' ? '' : recordStatusText(status.line, tr))
  return (
    <section className={styles.card}>
      <header className={styles.head}>
        <Icon name="phone" size={18} full />
        <h3>{recordHeadText(head, tr)}</h3>
      </header>
      {transcript && <Transcript text={transcript} />}
      {notes.map((note) => (
        <p key={note} className={styles.note}>
          {recordNoteText(note, tr)}
        </p>
      ))}
      {state && (
        // While it is being saved, each percent would be read out.
        <p
          className={styles.state}
          role={isFailed ? 'status' : undefined}
          data-failed={isFailed || undefined}
        >
          {saving && !isFailed && status.kind === 'pending' && <Spinner />}
          {state}
        </p>
      )}
      {mediaLine && <ReplyBody text={mediaLine} />}
    </section>
  )
}

function Transcript({ text }: { text: string }) {
  const tr = useTr()
  const [isOpen, setIsOpen] = useState(false)
  const turns = parseTranscriptTurns(text)
  const isLong = isLongTranscript(turns)
  // Short transcripts are never folded and get no button, so isOpen matters only for long ones.
  const isFolded = isLong && !isOpen
  const { count, end } = useGrowingCount(text)
  // With 40 turns, 3 are shown while folded; unfolded, as many as count allows. A turn without a
  // speaker has its text go through untoldTaskText, while spoken words stay as they are.
  const lines = turns.slice(0, isFolded ? foldedTurns : count).map(({ who, text }) => ({
    who: who === '你' ? tr(who) : assistantNameText(who, tr),
    text: who ? text : untoldTaskText(text, tr),
  }))
  // The element with the hook's ref stands below the lines only while unfolded turns are still
  // held back; once all are drawn it goes away.
  return (
    <>
      <CallLines lines={lines} folded={isFolded} />
      {!isFolded && lines.length < turns.length && <div ref={end} />}
      {isLong && (
        <FoldButton
          label={isOpen ? tr('收起转录稿') : `${tr('展开转录稿')} (${turns.length})`}
          isOpen={isOpen}
          onToggle={setIsOpen}
        />
      )}
    </>
  )
}
