import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { FetchedScreen } from '#ui/panes/Fetched.tsx'
import type { RoomPage } from '#ui/rooms.ts'

type RoomName = RoomPage['room']

export interface RoomProps<Name extends RoomName = RoomName> {
  ctl: MultiNodeController
  /** Another object each time somebody opens the room, also while it is open. */
  place: Extract<RoomPage, { room: Name }>
  onBack: () => void
}

/** The rooms over the tabs. Each one's code is fetched when it is first opened. */
export const roomScreens: { [Name in RoomName]: FetchedScreen<RoomProps<Name>> } = {
  drive: new FetchedScreen<RoomProps<'drive'>>(
    async () => (await import('#drive/screen/CloudDriveScreen.tsx')).CloudDriveScreen,
  ),
  notebook: new FetchedScreen<RoomProps<'notebook'>>(
    async () => (await import('#notebook/screen/NotebookRoom.tsx')).NotebookRoom,
  ),
  office: new FetchedScreen<RoomProps<'office'>>(async () => (await import('#oa/hub/OaScreen.tsx')).OaScreen),
  phoneControl: new FetchedScreen<RoomProps<'phoneControl'>>(
    async () => (await import('./PhoneControlRoom.tsx')).PhoneControlRoom,
  ),
  preview: new FetchedScreen<RoomProps<'preview'>>(
    async () => (await import('#remote/preview/PreviewRoom.tsx')).PreviewRoom,
  ),
  remoteDesktop: new FetchedScreen<RoomProps<'remoteDesktop'>>(
    async () => (await import('#remote/desktop/entry/RemoteDesktopRoom.tsx')).RemoteDesktopRoom,
  ),
  specialist: new FetchedScreen<RoomProps<'specialist'>>(
    async () => (await import('#oa/specialist/SpecialistRoom.tsx')).SpecialistRoom,
  ),
  workbench: new FetchedScreen(
    async () => (await import('#workbench/screen/GroupWorkbench.tsx')).GroupWorkbench,
  ),
  workbenches: new FetchedScreen<RoomProps<'workbenches'>>(
    async () => (await import('#workbench/hub/WorkbenchHubPage.tsx')).WorkbenchHubPage,
  ),
}
