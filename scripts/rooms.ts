/** The rooms of `src/` from the top of the house to its ground: each imports only from those below it. */
export const rooms = [
  'shell',
  'me',
  'im',
  'pet',
  'moments',
  'workbench',
  'notebook',
  'oa',
  'mail',
  'drive',
  'agent',
  'colleagues',
  'agent/mirror',
  'miniapps',
  'forward',
  'im/data',
  'attention',
  'calls',
  'remote',
  'hosts',
  'composer',
  'account',
  'people',
  'voice',
  'location',
  'media',
  'files',
  'markdown',
  'ui',
  'i18n',
  'relay',
  'shared',
  'platform',
] as const

export type Room = (typeof rooms)[number]

const innermostFirst = [...rooms].sort((a, b) => b.length - a.length)

/** The room of a path below `src/`: "im/data/chats/Chats.ts" belongs to "im/data", not to "im". */
export const roomOf = (path: string): Room | undefined =>
  innermostFirst.find((room) => path.startsWith(`${room}/`))

/** Whether a file may import another: both lie in one room, or the other's room lies further down. */
export function mayImport(from: string, to: string) {
  const [own, other] = [roomOf(from), roomOf(to)]
  return own !== undefined && other !== undefined && rooms.indexOf(own) <= rooms.indexOf(other)
}
