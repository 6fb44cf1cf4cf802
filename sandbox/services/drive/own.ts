/*
 * Serves an account's own drive: listing and searching, the trash, quota, signed addresses,
 * changes, sharing into a group and saving files from chats. The endpoints for a signed-in account
 * work on the space that mine gives, and those that change it end in changed, which tells the
 * account's phones; sharing leaves that to shareInto, as the group is what changes. Deleting takes
 * two steps: discard first only marks an item with trashedAt, and from the trash it can be
 * restored or removed for good. The signed route stands apart: it needs no account and finds its
 * content by ticket.
 */
import { Decline, type Endpoints, open, signedIn } from '../../core/endpoint.ts'
import {
  count,
  digits,
  object,
  oneOf,
  optional,
  orNull,
  ShapeError,
  text,
  trimmed,
} from '../../core/shape.ts'
import { relayFilesOf } from '../files/relayFiles.ts'
import { chatsOf } from '../messaging/Chats.ts'
import { Content, contentsOf, mediaTypeOf } from './contents.ts'
import { shareInto } from './group.ts'
import { fileRow, pageOf, signedAddress, thumbQuery } from './rows.ts'
import { type Item, isFile, purgeTimeOf, type Space } from './Space.ts'
import { type DriveVisit, fileIn, folderIn, groupOf, spaceOf, tellDrive, usageOf } from './state.ts'

/**
 * Takes the space because a folder's row counts the items inside it, which the folder itself
 * doesn't hold.
 */
const rowsOf = (space: Space) => ({
  file: fileRow,
  folder: ({ id, name, at }: Item) => ({ id, name, items: space.inFolder(id).length, updatedAt: at }),
})

const mine = ({ account, world }: DriveVisit) => spaceOf(world, account)

function changed({ account, world }: DriveVisit) {
  tellDrive(world, account)
}

type Kind = 'file' | 'folder'

/**
 * With purge, the item is looked for in the trash alone, so one that wasn't discarded before gets
 * a 404 instead of being removed at once. Without it, just the item itself is marked; what lies in
 * a folder gets no trashedAt of its own here.
 */
function discard(visit: DriveVisit, kind: Kind, purge: '1' | undefined) {
  const space = mine(visit)
  const { id } = visit.path
  if (purge) space.remove(inTrash(visit, kind))
  else {
    const item = kind === 'file' ? fileIn(space, visit, id) : folderIn(space, visit, id)!
    item.trashedAt = visit.world.clock.now()
  }
  return changed(visit)
}

function restore(visit: DriveVisit, kind: Kind) {
  mine(visit).restore(inTrash(visit, kind))
  return changed(visit)
}

/**
 * The kind has to match as well as the id, so a folder's id on a file's route is declined with
 * 404.
 */
function inTrash(visit: DriveVisit, kind: Kind) {
  const item = mine(visit).trash.find(
    (candidate) => candidate.id === visit.path.id && isFile(candidate) === (kind === 'file'),
  )
  if (!item) throw new Decline(404, visit.say('回收站里没有它', 'It isn’t in the trash'))
  return item
}

const purge = { query: object({ purge: optional(oneOf('1')) }) }

export const ownDriveEndpoints: Endpoints = {
  'GET /app/drive': signedIn(
    { query: object({ q: optional(trimmed), folder: optional(text), offset: optional(digits) }) },
    (visit) => {
      const { q, folder, offset } = visit.query
      if (q && folder) throw new ShapeError('query.q looks through the whole drive, without query.folder')
      const space = mine(visit)
      // A search goes through the items of all folders and ignores case, so "emma" finds "Emma
      // 的图标.zip". Without q, a missing folder means the root.
      const items = q
        ? space.items.filter(({ name }) => name.toLowerCase().includes(q.toLowerCase()))
        : space.inFolder(folderIn(space, visit, folder)?.id)
      return {
        ...pageOf(items, offset, rowsOf(space)),
        quota: usageOf(visit.world, visit.account),
        trashCount: space.trash.length,
      }
    },
  ),

  'GET /app/drive/trash': signedIn({}, (visit) => {
    const { trash } = mine(visit)
    return {
      files: trash.filter(isFile).map((file) => ({ ...fileRow(file), purgeAt: purgeTimeOf(file) })),
      folders: trash
        .filter((item) => !isFile(item))
        .map((folder) => ({ id: folder.id, name: folder.name, purgeAt: purgeTimeOf(folder) })),
      quota: usageOf(visit.world, visit.account),
    }
  }),

  'GET /app/drive/quota': signedIn({}, ({ account, world }) => {
    const { used, limit } = usageOf(world, account)
    return { used, limit }
  }),

  'GET /app/drive/file/:id/url': signedIn({ query: thumbQuery }, (visit) =>
    signedAddress(visit.query.thumb, visit, fileIn(mine(visit), visit, visit.path.id)),
  ),

  /** What a signed address opens, for whoever has it. */
  'GET /app/drive/signed/:ticket': open({}, ({ header, path, say, world }) => {
    if (header('authorization')) throw new ShapeError('a signed address is fetched without a token')
    const opened = contentsOf(world).opened(path.ticket!)
    if (!opened) throw new Decline(403, say('链接已失效', 'This address has expired'))
    const { content, name } = opened
    // The length must agree with what the stream yields, since the client relies on it to know
    // where the body ends.
    const headers = { 'content-type': mediaTypeOf(name), 'content-length': String(content.size) }
    return new Response(content.stream(), { headers })
  }),

  /** Gives a file another name, or moves it. */
  'POST /app/drive/file/:id': signedIn(
    { body: object({ name: optional(trimmed), folder: optional(orNull(text)) }) },
    (visit) => {
      const { name, folder } = visit.body
      // Equal answers mean that both are missing or both are given. A null folder counts as given,
      // because it moves the file to the root: { folder: null } compares true with false and
      // passes.
      if ((name === undefined) === (folder === undefined))
        throw new ShapeError('body must have either a name or a folder')
      const file = fileIn(mine(visit), visit, visit.path.id)
      if (name !== undefined) file.name = name
      else file.folder = folderIn(mine(visit), visit, folder)?.id
      return changed(visit)
    },
  ),

  'POST /app/drive/folders': signedIn(
    { body: object({ name: trimmed, parent: optional(text) }) },
    (visit) => {
      const { name, parent } = visit.body
      const { id } = mine(visit).add({ name, folder: folderIn(mine(visit), visit, parent)?.id })
      changed(visit)
      return { id, name }
    },
  ),

  'DELETE /app/drive/file/:id': signedIn(purge, (visit) => discard(visit, 'file', visit.query.purge)),
  'DELETE /app/drive/folders/:id': signedIn(purge, (visit) => discard(visit, 'folder', visit.query.purge)),
  'POST /app/drive/file/:id/restore': signedIn({}, (visit) => restore(visit, 'file')),
  'POST /app/drive/folders/:id/restore': signedIn({}, (visit) => restore(visit, 'folder')),

  /** Shares a file, or a folder with all that is in it, into a group. */
  'POST /app/drive/file/:id/share': signedIn({ body: object({ conv: text }) }, (visit) => {
    // find is used rather than fileIn, which would decline a folder, and this route shares folders
    // as well.
    const item = mine(visit).find(visit.path.id)
    if (!item) throw new Decline(404, visit.say('文件不存在', 'No such file'))
    return shareInto(visit, groupOf(visit, visit.body.conv), item)
  }),

  /** A copy of a file from a chat, which outlives the chat's. */
  'POST /app/drive/chat-file': signedIn(
    { body: object({ conv: text, seq: count, fileId: text }) },
    (visit) => {
      const { account, body, say, world } = visit
      const message = chatsOf(world)
        .find(body.conv, account)
        ?.messages.find((one) => one.seq === body.seq)
      const sent = message?.type === 'file' ? JSON.parse(message.body) : undefined
      const relayed = relayFilesOf(world).find(body.fileId)
      // The message must name this very file, so knowing a fileId isn't enough without a chat that
      // holds it. The relay must also still have the bytes unexpired, as the copy is made from
      // them.
      if (sent?.fileId !== body.fileId || !relayed || relayed.isExpired)
        throw new Decline(404, say('文件不存在', 'No such file'))
      const contents = contentsOf(world)
      // Bytes that are already kept, by length and hash, are used again instead of being kept
      // twice.
      const content =
        contents.find(relayed.bytes.length, relayed.sha256) ?? contents.keep(new Content(() => relayed.bytes))
      const space = mine(visit)
      const name = say('来自聊天的文件', 'Files from chats')
      // The folder is looked for in the root by the name that say gives, so one made under the
      // other language's name isn't found and a second is added. An item with content is a file
      // and doesn't count, even under the same name.
      const folder =
        space.inFolder(undefined).find((item) => !item.content && item.name === name) ?? space.add({ name })
      const copy = space.addOnce({ name: sent.name, content, folder: folder.id })
      changed(visit)
      return { file: { id: copy.id, name: copy.name, size: content.size, folder: folder.id } }
    },
  ),
}
