/*
 * Shows the sheet of an AI colleague. The user's own roster is searched for it; found there, it
 * brings name, note, persona and settings. Otherwise the sheet gets by with the title from the
 * chat and whatever avatar is known for the id.
 */
import { useTr } from '#i18n/locale.ts'
import { AgentAvatar, useColleagueAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { useColleagueNotes } from '#people/roster/useColleagueNotes.ts'
import { useColleagues } from '#people/roster/useColleagues.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { AgentBadge } from '../chat/AgentBadge.tsx'
import { ColleagueSettings } from '../chat/colleagues/ColleagueSettings.tsx'
import { useIm } from '../Im.ts'
import styles from './aiCards.module.css'

interface Props {
  colleagueId: string
  /** As the chat calls them, for as long as nobody else knows. */
  title: string
  /** The chat with them. */
  conv: string
  onClose: Close
}

/** An AI colleague, and what its owner can set for it. */
export function ColleagueCard({ colleagueId, conv, onClose, title }: Props) {
  const tr = useTr()
  const { ctl } = useIm()
  // Undefined for a colleague that isn't in the roster. Everything read from it below is optional
  // for that reason, and the parts without a value are left out.
  const own = useColleagues(ctl).rows.find(({ id }) => id === colleagueId)
  const noteOf = useColleagueNotes(ctl)
  const note = own && noteOf(own)
  // Called even if the roster has an avatar, since hooks can't depend on a condition. The roster's
  // picture still goes first.
  const known = useColleagueAvatar(colleagueId)
  const name = own?.name || title
  // The settings need a host, so they are missing without a hostId. Their key joins host and
  // session: when either changes they are built anew, and no state passes from one session to
  // another. An empty sessionId is handed on as undefined.
  return (
    <Sheet title={tr('同事资料')} close={onClose}>
      <div className={styles.card}>
        <header className={styles.who}>
          <AgentAvatar name={name} avatar={own?.avatar || known} size={56} />
          <div className={styles.words}>
            <h3 className={styles.name}>
              <bdi>{name}</bdi>
              <AgentBadge />
            </h3>
            {note && <p>{note}</p>}
          </div>
        </header>
        {own?.persona && <p className={styles.persona}>{own.persona}</p>}
        {own?.hostId && (
          <ColleagueSettings
            key={`${own.hostId} ${own.sessionId}`}
            conv={conv}
            host={own.hostId}
            name={name}
            sessionId={own.sessionId || undefined}
          />
        )}
      </div>
    </Sheet>
  )
}
