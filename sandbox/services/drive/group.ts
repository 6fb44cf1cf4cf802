/*
 * Serves the files of a group: listing, opening, renaming, moving, deleting, making folders and
 * saving to one's own drive. A request first goes through placeOf, where groupOf turns away
 * whoever isn't in the group, and its items are then looked up in that group's space alone.
 * Changing or deleting an existing item also takes demandRights, and ends in changed, which tells
 * the members' phones. shareInto goes the opposite way to saving, and is called from the endpoints
 * of own drives.
 */
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { digits, object, optional, orNull, text, trimmed } from '../../core/shape.ts'
import { memberOf } from '../messaging/Chats.ts'
import { organisationsIn } from '../organisations/state.ts'
import { fileRow, pageOf, signedAddress, thumbQuery } from './rows.ts'
import { type File, type Item, isFile } from './Space.ts'
import {
  type DriveVisit,
  fileIn,
  folderIn,
  type GroupChat,
  groupOf,
  spaceOf,
  tellDrive,
  termsOf,
} from './state.ts'

const companyLimit = 100 * 2 ** 30

const addition = ({ addedBy, origin }: Item) => ({ addedBy, ...(origin && { origin }) })

/**
 * Unlike in an own drive, a folder's row has no count of its items, but both kinds of row say who
 * added them.
 */
const rows = {
  file: (file: File) => ({ ...fileRow(file), addedAt: file.at, ...addition(file) }),
  folder: (folder: Item) => ({
    id: folder.id,
    name: folder.name,
    updatedAt: folder.at,
    ...addition(folder),
  }),
}

/** Copies a file, or a folder with all that is in it, from somebody's own drive to a group's files. */
export function shareInto({ account, world }: DriveVisit, chat: GroupChat, shared: Item) {
  const own = spaceOf(world, account)
  const group = spaceOf(world, chat)
  // The copy is added before what is inside, because the inner items need its new id as their
  // folder. The sum counts files, not folders: a folder with two files and a subfolder holding one
  // gives 3.
  const share = (item: Item, folder?: string): number => {
    const { name, content } = item
    const copy = group.add({
      name,
      folder,
      addedBy: account.name,
      origin: 'share',
      ...(content && { content }),
    })
    return content ? 1 : own.inFolder(item.id).reduce((sum, inside) => sum + share(inside, copy.id), 0)
  }
  // Checked before anything is added, so a duplicate file leaves the group as it was and no phone
  // is told. Folders aren't compared.
  if (isFile(shared) && group.twin(shared)) return { duplicate: true }
  const files = share(shared)
  tellDrive(world, chat)
  return isFile(shared) ? {} : { files }
}

/** Who has a say over a group's files, whoever added them. */
const manages = ({ account }: DriveVisit, chat: GroupChat) => memberOf(chat, account).role !== 'member'

const placeOf = (visit: DriveVisit) => {
  const chat = groupOf(visit, visit.path.conv!)
  return { chat, space: spaceOf(visit.world, chat) }
}

/**
 * Whoever manages the group passes for any item, others only for what bears their name. addedBy
 * may hold capitals, as fillGroupFiles writes them, so it is lowered before it is compared. An
 * item without addedBy is left to the managers.
 */
function demandRights(visit: DriveVisit, chat: GroupChat, { addedBy }: Item) {
  if (!manages(visit, chat) && addedBy?.toLowerCase() !== visit.account.name)
    throw new Decline(403, visit.say('没有权限', 'You may not do this'))
}

/** The file of the address, if whoever asks may change it. */
function ownFile(visit: DriveVisit) {
  const { chat, space } = placeOf(visit)
  const file = fileIn(space, visit, visit.path.id)
  demandRights(visit, chat, file)
  return { chat, space, file }
}

function changed({ world }: DriveVisit, chat: GroupChat) {
  tellDrive(world, chat)
}

function quotaOf({ world }: DriveVisit, chat: GroupChat) {
  const { orgId } = chat.group
  const usedBy = (chats: readonly GroupChat[]) =>
    chats.reduce((sum, one) => sum + spaceOf(world, one).size, 0)
  if (!orgId) {
    // Without an organisation, the owner's terms set the limit, or companyLimit if no account is
    // found for the owner. The members must include an owner, or this throws.
    const founder = world.accounts.get(chat.members.find(({ role }) => role === 'owner')!.username)
    return { used: usedBy([chat]), limit: founder ? termsOf(founder).limit : companyLimit }
  }
  const orgName = organisationsIn(world).get(orgId)?.name
  return { kind: 'org', ...(orgName && { orgName }), used: usedBy([chat]), limit: companyLimit }
}

export const groupDriveEndpoints: Endpoints = {
  'GET /app/drive/group/:conv': signedIn(
    { query: object({ folder: optional(text), offset: optional(digits) }) },
    (visit) => {
      const { chat, space } = placeOf(visit)
      const items = space.inFolder(folderIn(space, visit, visit.query.folder)?.id)
      return {
        ...pageOf(items, visit.query.offset, rows),
        manage: manages(visit, chat),
        quota: quotaOf(visit, chat),
      }
    },
  ),

  'GET /app/drive/group/:conv/file/:id/url': signedIn({ query: thumbQuery }, (visit) =>
    signedAddress(visit.query.thumb, visit, fileIn(placeOf(visit).space, visit, visit.path.id)),
  ),

  'POST /app/drive/group/:conv/file/:id': signedIn({ body: object({ name: trimmed }) }, (visit) => {
    const { chat, file } = ownFile(visit)
    file.name = visit.body.name
    return changed(visit, chat)
  }),

  'POST /app/drive/group/:conv/file/:id/move': signedIn(
    { body: object({ folder: orNull(text) }) },
    (visit) => {
      const { chat, file, space } = ownFile(visit)
      // A null folder comes back from folderIn as undefined, which is the root. An id is looked up
      // in this same space, so a file can't land in another group's folder.
      file.folder = folderIn(space, visit, visit.body.folder)?.id
      return changed(visit, chat)
    },
  ),

  'POST /app/drive/group/:conv/file/:id/save': signedIn({}, (visit) => {
    // Saving needs no rights over the file, as the group's space is only read. What changes is the
    // account's own drive, so that one is told, not the group.
    const { account, path, world } = visit
    const { name, content } = fileIn(placeOf(visit).space, visit, path.id)
    const own = spaceOf(world, account)
    if (own.twin({ name, content })) return { duplicate: true }
    own.add({ name, content })
    tellDrive(world, account)
    return {}
  }),

  'POST /app/drive/group/:conv/folders': signedIn(
    { body: object({ name: trimmed, parent: optional(text) }) },
    (visit) => {
      const { chat, space } = placeOf(visit)
      const { name, parent } = visit.body
      const folder = folderIn(space, visit, parent)?.id
      const { id } = space.add({ name, folder, addedBy: visit.account.name })
      changed(visit, chat)
      return { id, name }
    },
  ),

  'DELETE /app/drive/group/:conv/file/:id': signedIn({}, (visit) => {
    const { chat, file, space } = ownFile(visit)
    space.remove(file)
    return changed(visit, chat)
  }),

  /** A folder that was shared in goes with all that is in it; any other one has to be empty. */
  'DELETE /app/drive/group/:conv/folder/:id': signedIn({}, (visit) => {
    const { chat, space } = placeOf(visit)
    const folder = folderIn(space, visit, visit.path.id)!
    demandRights(visit, chat, folder)
    // shareInto sets origin on the subfolders it copies too, while a folder made by the endpoint
    // above has none, so a single item inside it gives 409.
    if (!folder.origin && space.inFolder(folder.id).length > 0)
      throw new Decline(409, visit.say('文件夹不是空的', 'This folder isn’t empty'))
    space.remove(folder)
    return changed(visit, chat)
  }),
}
