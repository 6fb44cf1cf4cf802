/*
 * Drives the drive, the cloud tables and the notebook through their own classes, without a screen.
 * Each entry prepares its data and returns functions over it: `write` tries a text and tells
 * whether it was taken, and `there` asks the server side which texts have arrived. Where the
 * server keeps no text, as with a new table or a shared file, the entry maps ids or names back to
 * the texts. Set-up has to finish before the first `write`, since files, listings and the open
 * note are captured there.
 */
import 'fake-indexeddb/auto'
import { expect, vi } from 'vitest'
import { importTableToGroup } from '#composer/tables/importTableToGroup.ts'
import { DriveActions } from '#drive/files/DriveActions.ts'
import { DriveDesk } from '#drive/files/DriveDesk.ts'
import { DriveDownloads } from '#drive/files/DriveDownloads.ts'
import { DriveListing } from '#drive/files/DriveListing.ts'
import { DriveSelection } from '#drive/files/DriveSelection.ts'
import { cloudListsFor } from '#drive/lists/CloudLists.ts'
import { Additions } from '#drive/shared/Additions.ts'
import { sharedPhotosFor } from '#drive/uploads/SharedPhotos.ts'
import { NotebookDesk } from '#notebook/open/NotebookDesk.ts'
import { notebookOf } from '#notebook/store/notebooks.ts'
import { systemClock } from '#platform/clock.ts'
import { keyValue } from '#platform/keyValue.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { Writes } from './testWrites.ts'

export const ownDrive = (ctl: MultiNodeController) =>
  new DriveListing(signedInTo(ctl), { conv: undefined, store: keyValue, clock: systemClock })

/**
 * A caller that wants to read the notice passes its own desk; otherwise a fresh one is made that
 * nobody looks at.
 */
function driveActions(ctl: MultiNodeController, desk = new DriveDesk(systemClock, () => {})) {
  const signIn = signedInTo(ctl)
  return new DriveActions({
    signIn,
    listing: ownDrive(ctl),
    selection: new DriveSelection(),
    desk,
    downloads: new DriveDownloads(signIn),
    confirm: async () => true,
    additions: new Additions(),
    photos: sharedPhotosFor(ctl),
  })
}

/** By their ids. */
const tableNames = new Map<string, string>()

/** What people write in the drive and in their notebook. */
export const driveWrites: Writes = {
  async 'a folder of the drive'({ ctl, order, told }) {
    order('busyDrive')
    const actions = driveActions(ctl)
    return {
      // The answer `undefined` counts as success here; whatever else comes back is taken for a
      // refusal.
      write: async (text) => (await actions.submitDriveNameDialog(text)) === undefined,
      there: () => told('/app/drive', 'folders.name'),
    }
  },
  async 'the name of a file'({ ctl, order, told }) {
    order('busyDrive')
    const listing = ownDrive(ctl)
    await listing.loadDriveListing()
    // The listing has to be loaded before this, or there is no row to take. Every write renames
    // this same file.
    const [file] = listing.files.snapshot().rows
    const actions = driveActions(ctl)
    return {
      write: async (text) => (await actions.submitDriveNameDialog(text, file)) === undefined,
      there: () => told('/app/drive', 'files.name'),
    }
  },
  async 'a file for a group'({ ctl, order, told }) {
    const conv = order('busyDrive').conv!
    const listing = ownDrive(ctl)
    await listing.loadDriveListing()
    listing.openFolder(listing.snapshot().folders.find(({ name }) => name === '会议记录')!)
    // Texts are the positions of files in the list, so more than 35 rows means that '0' to '35' at
    // least can be written.
    await vi.waitFor(() => expect(listing.files.snapshot().rows.length).toBeGreaterThan(35))
    const files = new Map(listing.files.snapshot().rows.map((file, at) => [String(at), file]))
    const desk = new DriveDesk(systemClock, () => {})
    const actions = driveActions(ctl, desk)
    return {
      async write(text) {
        await actions.shareDriveItemToGroup(files.get(text)!, conv)
        // A file that the group has already counts as shared too, so a repeat after a lost answer
        // is no failure.
        return /已分享|已有/.test(desk.snapshot().notice)
      },
      there: async () => {
        const names = await told(`/app/drive/group/${encodeURIComponent(conv)}`, 'files.name')
        // Turns names back into positions, once for each time a name is listed: if the file at '3'
        // is there twice, '3' comes out twice.
        return [...files].flatMap(([text, { name }]) => names.filter((one) => one === name).map(() => text))
      },
    }
  },
  async 'a table'({ ctl, told }) {
    const tables = cloudListsFor.tables(ctl)
    await tables.reload()
    // The latest text tried. A table whose id never came back, because the answer was lost, is
    // reported under it.
    let wanted = ''
    return {
      async write(text) {
        wanted = text
        const id = await tables.create()
        if (id) tableNames.set(id, text)
        return id !== undefined
      },
      /** They begin without a title. */
      there: async () => (await told('/app/tables', 'mine.id')).map((id) => tableNames.get(id) ?? wanted),
    }
  },
  'a table that was pasted'({ ctl, told }) {
    const add = (title: string) => importTableToGroup(ctl, [['店'], [title]], { title })
    return {
      write: async (title) => (await add(title)).error === undefined,
      there: () => told('/app/tables', 'mine.title'),
    }
  },
  'a note'({ ctl, order }) {
    const notebook = notebookOf(ctl)!
    const desk = new NotebookDesk(notebook, { say: () => {} })
    desk.attend()
    // A new note is opened as the last page, which is why the last one is taken.
    const begin = () => {
      desk.newNote()
      return desk.pages.snapshot().open.at(-1)!
    }
    let note = begin()
    return {
      /** Whoever taps the state of the notebook sends what waits again. */
      async write(title) {
        note.edit({ title })
        await note.store()
        await notebook.retry()
        const isSent = notebook.snapshot().sync.status === 'synced'
        // Only a note that was sent makes way for a new one. After a failure the next write edits
        // the same note, so trying again adds no second one.
        if (isSent) note = begin()
        return isSent
      },
      // After a success this is the title of the note just begun, no longer that of the one sent.
      typed: () => note.snapshot().draft!.title,
      there: async () => {
        const { notes } = order('notes') as unknown as { notes: { content: { title: string } }[] }
        return notes.map(({ content }) => content.title)
      },
    }
  },
}
