/*
 * Gives each room name the React component that draws it, wrapped so that its module is imported
 * on demand. The mapped type ties a key to the props of its own room, so a room added to RoomPage
 * without an entry here doesn't compile. The pages share one set of props, in which the type of
 * the place depends on the room.
 */
import type { ComponentType } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { pageOnDemand } from '#ui/panes/pageOnDemand.tsx'
import type { RoomPage } from '#ui/rooms.ts'

type RoomName = RoomPage['room']

/**
 * Extract picks the member of the RoomPage union whose room is Name: RoomProps<'drive'> has the
 * place of the drive, and without an argument the place may be that of any room.
 */
export interface RoomProps<Name extends RoomName = RoomName> {
  ctl: MultiNodeController
  /** Another object each time somebody opens the room, also while it is open. */
  place: Extract<RoomPage, { room: Name }>
  onBack: () => void
}

/** The rooms over the tabs. Each one's code is fetched when it is first opened. */
export const roomScreens: { [Name in RoomName]: ComponentType<RoomProps<Name>> } = {
  drive: pageOnDemand<RoomProps<'drive'>>(
    async () => (await import('#drive/screen/CloudDriveScreen.tsx')).CloudDriveScreen,
  ),
  notebook: pageOnDemand(async () => (await import('#notebook/screen/NotebookRoom.tsx')).NotebookRoom),
  office: pageOnDemand(async () => (await import('#oa/hub/OaScreen.tsx')).OaScreen),
  phoneControl: pageOnDemand(async () => (await import('./PhoneControlRoom.tsx')).PhoneControlRoom),
  preview: pageOnDemand(async () => (await import('#remote/preview/PreviewRoom.tsx')).PreviewRoom),
  remoteDesktop: pageOnDemand<RoomProps<'remoteDesktop'>>(
    async () => (await import('#remote/desktop/entry/RemoteDesktopRoom.tsx')).RemoteDesktopRoom,
  ),
  specialist: pageOnDemand(async () => (await import('#oa/specialist/SpecialistRoom.tsx')).SpecialistRoom),
  workbench: pageOnDemand(async () => (await import('#workbench/screen/GroupWorkbench.tsx')).GroupWorkbench),
  workbenches: pageOnDemand(
    async () => (await import('#workbench/hub/WorkbenchHubPage.tsx')).WorkbenchHubPage,
  ),
}
