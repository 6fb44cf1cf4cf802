import type { MiniAppShare } from '#shared/miniapps/share.ts'
import { askBefore, type LeaveQuestion } from './layers/leaving.ts'
import { OpenPages } from './panes/OpenPages.ts'

/** What a notice or a card about an organisation wants to have opened there. */
export interface OfficeTarget {
  org?: string
  approval?: string
  payslip?: string
  attendanceDay?: string
  attendanceKind?: string
}

/** A room over the app's tabs, with what it shows first. */
export type RoomPlace =
  /** The organisations, or one of their pages with what it shows first. */
  | { room: 'office'; view?: 'att' | 'inbox' | 'pay'; target?: OfficeTarget }
  /** The office's own assistant, while a computer is being found for the conversation. */
  | { room: 'specialist'; session: string; name: string }
  | { room: 'notebook' }
  | { room: 'drive' }
  /** The small apps, or one that somebody has shared. */
  | { room: 'miniapps'; share?: MiniAppShare }
  /** The screen of a computer, to use it from afar; with `assistanceId` it is a friend's. */
  | { room: 'remoteDesktop'; hostId: string; hostLabel: string; assistanceId?: string }
  /** The phones that the user's computers operate, or the conversation about one of them. */
  | { room: 'phoneControl'; host?: string; sessionId?: string }
  /** Web pages that only a computer can reach, such as those of a server that is being worked on there. */
  | { room: 'preview'; host: string; port?: number; mode?: 'preview' | 'browser' }
  /** The workbenches of all groups. */
  | { room: 'workbenches' }
  | { room: 'workbench'; conv: string; title: string; space?: string; result?: string }

/** The small apps are no page: they come down over all that is open, and make way for whatever opens next. */
type SmallApps = Extract<RoomPlace, { room: 'miniapps' }>

export type RoomPage = Exclude<RoomPlace, SmallApps>

/** There can be one workbench over the other, but not two of the same group. */
const nameOf = (place: RoomPage) => (place.room === 'workbench' ? `workbench ${place.conv}` : place.room)

/** What is open over the tabs, whichever of them is shown. */
export const openRooms = new OpenPages<RoomPage>(nameOf)

interface RoomAbove {
  open: (place: SmallApps) => void
  close: () => void
  /** What would be lost if it closed. */
  questions: () => readonly LeaveQuestion[]
}

let above: RoomAbove | undefined

/** Has the small apps above everything; the answer takes them down again. */
export function hangRoomAbove(room: RoomAbove) {
  above = room
  return () => {
    if (above === room) above = undefined
  }
}

/** Takes the small apps away from above. What is under way there may ask first. */
export const clearRoomAbove = (hear: (isFree: boolean) => void) =>
  askBefore(above?.questions() ?? [], (isFree) => {
    if (isFree) above?.close()
    hear(isFree)
  })

/** The one way into a room, from anywhere. `opened` isn't called when the user stays with what is under way. */
export function openRoom(place: RoomPlace, opened = () => {}) {
  if (place.room === 'miniapps') above?.open(place)
  else clearRoomAbove((isFree) => isFree && openRooms.open(place, (isDone) => isDone && opened()))
}

/** Leads back to the tabs, whatever lies over them. What is under way in a room may ask first. */
export const leaveRooms = (hear: (isFree: boolean) => void) =>
  clearRoomAbove((isFree) => (isFree ? openRooms.arrange([], hear) : hear(false)))
