/*
 * Picks the view of the inspector by tab, the one value that decides here. The menu gets all the
 * props, while the other views get just the few that they use. The history view is also handed
 * what archiveOf gives for the note, asked for while that tab is drawn.
 */
import { archiveOf } from '../open/NoteArchive.ts'
import { NoteLockSettings } from '../screen/NoteLockSettings.tsx'
import type { NoteInspectorProps } from '../screen/places.ts'
import { InspectorMenu } from './InspectorMenu.tsx'
import { NoteHeadings } from './NoteHeadings.tsx'
import { NoteHistory } from './NoteHistory.tsx'
import { NoteLinksPanel } from './NoteLinksPanel.tsx'

/** What there is to know about the open note, and what can be done with it. */
export function NoteInspector(props: NoteInspectorProps) {
  const { desk, note, tab, onClose, onJump } = props
  switch (tab) {
    case 'menu':
      return <InspectorMenu {...props} />
    case 'outline':
      return <NoteHeadings note={note} onJump={onJump} />
    case 'links':
      return <NoteLinksPanel desk={desk} note={note} onClose={onClose} />
    case 'history':
      return <NoteHistory note={note} archive={archiveOf(note)} onClose={onClose} />
    case 'lock':
      return <NoteLockSettings note={note} />
  }
}
