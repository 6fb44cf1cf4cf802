/*
 * Takes files into a drive, either at once, when the same bytes are already stored, or in pieces
 * that are checked against the promised SHA-256. An init call settles owner, folder and room and
 * gives an upload id; pieces then come as raw bytes in any order or as base64 strictly in turn,
 * and complete joins them. Progress is kept per account, and uploads of the same file share one
 * map of pieces, so a new init picks up what an earlier one left.
 */
import { createHash } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { bytes, Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import {
  anyText,
  count,
  digits,
  object,
  optional,
  type Reader,
  ShapeError,
  text,
  trimmed,
} from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { type Chat, memberOf } from '../messaging/Chats.ts'
import { Content, contentsOf } from './contents.ts'
import { type DriveVisit, demandRoom, folderIn, groupOf, spaceOf, tellDrive, termsOf } from './state.ts'

const longestPiece = 3 << 20

/**
 * Capital digits are refused because the value is later compared as a string with a lower-case hex
 * digest.
 */
const sha256: Reader<string> = (value, name) => {
  if (typeof value === 'string' && /^[\da-f]{64}$/.test(value)) return value
  throw new ShapeError(`${name} must be a SHA-256 of 64 lower-case digits`)
}

const base64: Reader<Buffer> = (value, name) => {
  // Node skips characters that aren't base64 instead of failing, so only encoding again shows a
  // bad input: "QQ" decodes to one byte but comes back as "QQ==" and is refused.
  const decoded = Buffer.from(anyText(value, name), 'base64')
  if (decoded.toString('base64') === value) return decoded
  throw new ShapeError(`${name} must be base64`)
}

/** Where a file is to go. */
interface Target {
  name: string
  folder?: string | undefined
  owner: Account | Chat
}

interface Upload extends Target {
  size: number
  sha256: string
  /** What has come so far, by number: shared by all uploads of the same file. */
  pieces: Map<number, Buffer>
  isDone: boolean
}

/** What an account has on its way. Whoever offers a file again goes on where it was broken off. */
export const uploadsOf = stateOf((_: Account) => ({
  uploads: new Map<string, Upload>(),
  pieces: new Map<string, Map<number, Buffer>>(),
}))

export const driveUploadEndpoints: Endpoints = {
  'POST /app/drive/upload/init': signedIn(
    {
      body: object({
        name: trimmed,
        size: count,
        sha256,
        folder: optional(text),
        conv: optional(text),
      }),
    },
    (visit) => {
      const { account, body, world } = visit
      const chat = body.conv === undefined ? undefined : groupOf(visit, body.conv)
      const owner = chat ?? account
      const founder = chat?.members.find(({ role }) => role === 'owner')?.username
      const payer = chat ? world.accounts.get(founder!) : account
      // Room is asked for before any piece comes: of the uploader for their own drive, of the
      // member with the role 'owner' for a group, and of nobody for a group with an orgId.
      if (payer && !chat?.group.orgId) demandRoom(visit, payer, body.size)
      const target = {
        name: body.name,
        owner,
        folder: folderIn(spaceOf(world, owner), visit, body.folder)?.id,
      }
      const known = contentsOf(world).find(body.size, body.sha256)
      if (known) {
        store(world, account, target, known)
        return { instant: true }
      }
      const { uploads, pieces } = uploadsOf(account)
      const { binary, chunkBytes } = termsOf(account)
      // The way of sending is part of the key, since a piece number means another offset when the
      // pieces have another size; mixing them would join the wrong bytes.
      const kind = `${body.sha256} ${binary && chunkBytes}`
      const come = pieces.get(kind) ?? new Map()
      pieces.set(kind, come)
      const uploadId = uploads.size + 1
      const { size, sha256 } = body
      uploads.set(`${uploadId}`, { ...target, size, sha256, pieces: come, isDone: false })
      return { uploadId, ...(binary && { bin: true, binChunk: chunkBytes }) }
    },
  ),

  'GET /app/drive/upload/bin-status': signedIn({ query: object({ uploadId: text }) }, (visit) => {
    const { pieces, size } = uploadCalled(visit, visit.query.uploadId)
    const all = Array.from({ length: Math.ceil(size / termsOf(visit.account).chunkBytes) }, (_, seq) => seq)
    return { missing: all.filter((seq) => !pieces.has(seq)) }
  }),

  'POST /app/drive/upload/bin': signedIn(
    { query: object({ uploadId: text, seq: digits }), body: bytes },
    (visit) => {
      const { seq, uploadId } = visit.query
      const { pieces, size } = uploadCalled(visit, uploadId)
      const { chunkBytes } = termsOf(visit.account)
      // The last chunk is the rest: of 10 bytes in chunks of 4, number 2 must hold 2, and number 3
      // would need -2, which no body has.
      const expected = Math.min(chunkBytes, size - seq * chunkBytes)
      if (visit.body.length !== expected) throw new ShapeError(`chunk ${seq} must hold ${expected} bytes`)
      pieces.set(seq, visit.body)
    },
  ),

  'POST /app/drive/upload/chunk': signedIn(
    { body: object({ uploadId: text, seq: count, bytes: base64 }) },
    (visit) => {
      const { bytes, seq, uploadId } = visit.body
      const { pieces, size } = uploadCalled(visit, uploadId)
      const received = lengthOf(pieces)
      // The count of pieces is the next number due, also when they came with an earlier upload;
      // the answer names it so that the sender can go on from there.
      if (seq !== pieces.size)
        throw new Decline(409, visit.say('分块顺序不对', 'Another chunk is due'), 'gap', {
          nextSeq: pieces.size,
          received,
        })
      if (bytes.length !== Math.min(longestPiece, size - received))
        throw new ShapeError(`chunk ${seq} has the wrong length`)
      pieces.set(seq, bytes)
    },
  ),

  'POST /app/drive/upload/complete': signedIn({ body: object({ uploadId: text }) }, (visit) => {
    const { account, body, say, world } = visit
    const upload = uploadCalled(visit, body.uploadId)
    // A repeated call ends here: the pieces are gone by then, and the file must not be stored
    // twice.
    if (upload.isDone) return
    const { pieces, size } = upload
    if (lengthOf(pieces) !== size)
      throw new Decline(409, say('文件还没有传完', 'Parts of the file are missing'))
    // A map keeps the order of arrival, and raw chunks may come in any order, hence the sort by
    // number.
    const whole = Buffer.concat([...pieces].sort(([a], [b]) => a - b).map(([, piece]) => piece))
    // Emptied before the check, so that after a damaged arrival the sender starts again from piece
    // 0, as does any other upload sharing this map.
    pieces.clear()
    if (createHash('sha256').update(whole).digest('hex') !== upload.sha256)
      throw new Decline(422, say('文件校验失败', 'The file arrived damaged'))
    upload.isDone = true
    store(world, account, upload, contentsOf(world).keep(new Content(() => whole)))
  }),
}

const lengthOf = (pieces: Upload['pieces']) =>
  [...pieces.values()].reduce((sum, { length }) => sum + length, 0)

function uploadCalled({ account, say }: DriveVisit, id: string) {
  const upload = uploadsOf(account).uploads.get(id)
  if (!upload) throw new Decline(404, say('上传已失效', 'This upload has expired'))
  return upload
}

function store(world: World, account: Account, { name, folder, owner }: Target, content: Content) {
  const isGroup = 'members' in owner
  // Someone may have left the group between init and complete; the file is then dropped without an
  // error.
  if (isGroup && !memberOf(owner, account)) return
  spaceOf(world, owner).addOnce({ name, folder, content, ...(isGroup && { addedBy: account.name }) })
  tellDrive(world, owner)
}
