import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { count, flag, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { chatsOf } from '../messaging/Chats.ts'
import { Content, contentsOf } from './contents.ts'
import { fillSpaces, spaceOf, tellDrive, termsOf } from './state.ts'
import { uploadsOf } from './uploads.ts'

/** The group that an order names, or the account's first one with files. */
function groupFor(world: World, name: string | undefined, conv: string | undefined) {
  const groups = chatsOf(world)
    .of(accountOf(world, name))
    .filter((chat) => chat.group && (conv ? chat.id === conv : spaceOf(world, chat).files.length > 0))
  if (!groups[0])
    throw new ShapeError(conv ? `there is no group ${conv}` : 'no group of this account has files')
  return groups[0]
}

export const driveOrders: Orders = {
  /** Fills an account's drive, and puts it into a new group whose members share files. */
  busyDrive: order(object(whose), ({ account: name }, world) => {
    const account = accountOf(world, name)
    const chat = chatsOf(world).group(['yuan', account.name, 'lin', 'ming'], { title: '周末徒步' })
    fillSpaces(world, (owner) => spaceOf(world, owner), account, [chat])
    chatsOf(world).tell(chat, 'conv')
    tellDrive(world, account)
    return { conv: chat.id }
  }),

  /** How much an account may keep, and how its uploads are cut; an old relay takes them as base64. */
  driveTerms: order(
    object({ ...whose, limit: optional(count), binary: optional(flag), chunkBytes: optional(count) }),
    ({ account, ...terms }, world) => {
      Object.assign(termsOf(accountOf(world, account)), terms)
      tellDrive(world, accountOf(world, account))
    },
    { 'The drive is full': { limit: 1 }, 'The drive has room': { limit: 5 * 2 ** 30 } },
  ),

  /** Makes the relay forget what is on its way to the drive. */
  forgetDriveUploads: order(object(whose), ({ account }, world) => {
    const { pieces, uploads } = uploadsOf(accountOf(world, account))
    pieces.clear()
    uploads.clear()
  }),

  /** Somebody else in a group adds a file, renames the newest one, or removes it. */
  groupFile: order(
    object({
      ...whose,
      conv: optional(text),
      by: optional(text),
      change: oneOf('add', 'rename', 'remove'),
      name: optional(text),
    }),
    ({ account, conv, by = 'lin', change, name = '新路线.md' }, world) => {
      const chat = groupFor(world, account, conv)
      const space = spaceOf(world, chat)
      const [newest] = space.files
      if (change === 'add') {
        const content = contentsOf(world).keep(new Content(() => Buffer.from(`# ${name}\n`)))
        space.add({ name, content, addedBy: accountOf(world, by).name })
      } else if (!newest) throw new ShapeError('this group has no files')
      else if (change === 'rename') newest.name = name
      else space.remove(newest)
      tellDrive(world, chat)
    },
    {
      'Somebody adds a file to a group': { change: 'add' },
      'Somebody renames a file of a group': { change: 'rename' },
      'Somebody removes a file of a group': { change: 'remove' },
    },
  ),
}
