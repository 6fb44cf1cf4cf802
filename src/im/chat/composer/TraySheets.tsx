/*
 * Renders the one sheet that was chosen: the location picker, the app picker or the code sheet.
 * Both pickers close first and then send to the conversation of the visit, without waiting for the
 * result.
 */
import { InstalledAppPicker } from '#files/phone/apps/InstalledAppPicker.tsx'
import { LocationPicker } from '#location/picker/LocationPicker.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { useIm } from '../../Im.ts'
import { useVisit } from '../ChatContext.ts'
import type { TraySheet } from './ChatTray.tsx'
import { CodeSheet } from './CodeSheet.tsx'

/** What was opened from the tray, and sends a message of its own. */
export function TraySheets({ sheet, onClose }: { sheet: TraySheet; onClose: Close }) {
  const { ctl, messaging } = useIm()
  const { sending } = messaging
  const visit = useVisit()
  if (sheet === 'place') {
    return (
      <LocationPicker
        ctl={ctl}
        onCancel={onClose}
        onPick={(place) => {
          onClose()
          void sending.sendChatMessage(visit.conv, { type: 'location', body: JSON.stringify(place) })
        }}
      />
    )
  }
  if (sheet === 'apps') {
    return (
      <InstalledAppPicker
        open
        onClose={onClose}
        onSend={(app) => {
          onClose()
          void sending.shareInstalledApp(visit.conv, app)
        }}
      />
    )
  }
  // Every sheet other than 'place' and 'apps' ends up here, so a new name in `TraySheet` needs its
  // own branch above or it opens as code.
  return <CodeSheet language={sheet === 'markdown' ? 'markdown' : ''} onClose={onClose} />
}
