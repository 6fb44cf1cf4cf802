import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import { chooseFiles } from '#platform/browserFiles.ts'
import { systemClock } from '#platform/clock.ts'
import { type SignedIn, signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { additionsFor } from '../shared/Additions.ts'
import { driveUploadsFor, mostFilesOfOnePick } from '../uploads/DriveUploads.ts'
import { sharedPhotosFor } from '../uploads/SharedPhotos.ts'
import { DriveActions } from './DriveActions.ts'
import { DriveDesk } from './DriveDesk.ts'
import { driveDownloadsFor } from './DriveDownloads.ts'
import { DriveListing } from './DriveListing.ts'
import { DriveSelection } from './DriveSelection.ts'
import { DriveThumbnails } from './DriveThumbnails.ts'
import { groupChoice } from './groupChoice.ts'

export type Drive = ReturnType<typeof openDrive>

/** All that one drive screen knows: of the user's own drive, or of a group's files. */
export function openDrive(ctl: MultiNodeController, conv?: string) {
  const signIn: SignedIn<MultiNodeController> = signedInTo(ctl)
  const uploads = driveUploadsFor(ctl)
  const desk = new DriveDesk(systemClock, showToast)
  const onUploaded = (listener: () => void) =>
    uploads.onEnded(({ isInstant, place }) => {
      if (place.conv !== conv) return
      // What is kept there is still to be read.
      if (isInstant && !desk.snapshot().isKept) desk.say(tr('秒传完成(内容已在云端,零流量)'))
      listener()
    })
  const listing = new DriveListing(signIn, { conv, onUploaded })
  const selection = new DriveSelection()
  const downloads = driveDownloadsFor(ctl)
  const { chats } = messagingFor(ctl)
  listing.moved.add(selection.clear)
  const actions = new DriveActions({
    signIn,
    listing,
    selection,
    desk,
    downloads,
    additions: additionsFor(ctl),
    photos: sharedPhotosFor(ctl),
    confirm: (question) => confirmDialog({ ...question, until: desk.visit }),
  })
  return {
    signIn,
    conv,
    listing,
    selection,
    desk,
    downloads,
    uploads,
    actions,
    thumbnails: new DriveThumbnails(signIn, conv),
    /** The same drive for a sheet that leads through it. */
    another: () => new DriveListing(signIn, { conv }),
    /** The user's own, whichever is open. */
    own: () => new DriveListing(signIn),
    groups: () => groupChoice(chats),
    /** Lets the user choose files, and brings them to the folder that is shown. */
    async upload() {
      const { folder } = listing
      const place = { ...(conv !== undefined && { conv }), ...(folder !== undefined && { folder }) }
      const leftOut = uploads.add(await chooseFiles({ multiple: true }), place)
      const text = tr('一次最多上传 {most} 个文件，还有 {n} 个没有上传')
      if (leftOut > 0) desk.keep(fillPlaceholders(text, { most: mostFilesOfOnePick, n: leftOut }))
    },
  }
}
