import type { Account } from '../../core/account.ts'
import { Decline, type SignedInVisit } from '../../core/endpoint.ts'
import { demo } from '../../core/order.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { type Chat, chatsOf, type Group, memberOf } from '../messaging/Chats.ts'
import { contentsOf } from './contents.ts'
import { isFile, Space, sizeOf } from './Space.ts'
import { fillGroupFiles, fillOwnDrive, fillSmallDrives } from './start.ts'

export type DriveVisit = SignedInVisit<unknown, unknown>
export type GroupChat = Chat & { group: Group }

/** The demo account and its groups have kept files here for long; it is all there as soon as anybody asks for it. */
const spacesIn = stateOf((world: World) => {
  const spaces = stateOf((_: Account | Chat) => new Space(world.clock.now))
  const account = world.accounts.get(demo.username)
  if (account) {
    const chats = chatsOf(world).of(account)
    const groups = [true, false].flatMap((isOffice) => {
      const isFirst = ({ group }: Chat) => group !== undefined && Boolean(group.orgId) === isOffice
      return chats.find(isFirst) ?? []
    })
    fillSpaces(world, spaces, account, groups)
    fillSmallDrives((name) => spaces(world.accounts.get(name)!), contentsOf(world).keep, world.clock.now())
  }
  return spaces
})

export function fillSpaces(
  world: World,
  spaces: (owner: Account | Chat) => Space,
  account: Account,
  groups: readonly Chat[],
) {
  const now = world.clock.now()
  const { keep } = contentsOf(world)
  fillOwnDrive(spaces(account), keep, now)
  for (const chat of groups) {
    const names = chat.members.map(({ username }) => username)
    fillGroupFiles(spaces(chat), keep, now, names)
  }
}

/** The drive of an account, or the files of a group. */
export const spaceOf = (world: World, owner: Account | Chat) => spacesIn(world)(owner)

/** How much an account may keep, and how it sends files. */
export const termsOf = stateOf((_: Account) => ({
  limit: 5 * 2 ** 30,
  /** Raw chunks in any order, or base64 one after another. */
  binary: true,
  chunkBytes: 4 << 20,
}))

/** The groups whose files count towards this account's drive. */
const ownGroups = (world: World, account: Account) =>
  chatsOf(world)
    .of(account)
    .filter((chat) => chat.group && !chat.group.orgId && memberOf(chat, account).role === 'owner')

export function usageOf(world: World, account: Account) {
  const space = spaceOf(world, account)
  const group = ownGroups(world, account).reduce((sum, chat) => sum + spaceOf(world, chat).size, 0)
  const byKind = { image: 0, video: 0, doc: 0, other: 0, group, trash: space.trashSize }
  for (const file of space.files) byKind[kindOf(file.name)] += sizeOf([file])
  return { used: space.size + group, limit: termsOf(account).limit, byKind }
}

export const isPicture = (name: string) => /\.(png|jpe?g|gif|webp|bmp|heic|avif)$/i.test(name)

function kindOf(name: string) {
  if (isPicture(name)) return 'image'
  if (/\.(mp4|mov|mkv|avi|webm|m4v)$/i.test(name)) return 'video'
  return /\.(pdf|docx?|xlsx?|csv|pptx?|md|txt)$/i.test(name) ? 'doc' : 'other'
}

export function groupOf({ account, say, world }: DriveVisit, conv: string): GroupChat {
  const chat = chatsOf(world).find(conv, account)
  if (!chat?.group) throw new Decline(403, say('不在这个群里', 'You aren’t in this group'))
  return chat as GroupChat
}

export function fileIn(space: Space, { say }: DriveVisit, id: string | undefined) {
  const item = space.find(id)
  if (!item || !isFile(item)) throw new Decline(404, say('文件不存在', 'No such file'))
  return item
}

/** None for the root. */
export function folderIn(space: Space, { say }: DriveVisit, id: string | null | undefined) {
  if (id === undefined || id === null) return undefined
  const folder = space.find(id)
  if (!folder || isFile(folder)) throw new Decline(404, say('文件夹不存在', 'No such folder'))
  return folder
}

/** Refuses what wouldn't fit any more. */
export function demandRoom({ say, world }: DriveVisit, owner: Account, size: number) {
  const { used, limit } = usageOf(world, owner)
  if (used + size > limit) throw new Decline(413, say('云盘空间不足', 'The drive is full'))
}

/** Tells all phones that see these files that something changed there. */
export function tellDrive(world: World, owner: Account | Chat) {
  if (!('members' in owner)) return world.relay.push(owner, { t: 'drive', event: 'changed', conv: '' })
  for (const { username } of owner.members) {
    const account = world.accounts.get(username)
    if (account) world.relay.push(account, { t: 'drive', event: 'changed', conv: owner.id })
  }
}
