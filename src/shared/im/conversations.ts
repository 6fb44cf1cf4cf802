import { isRecord, textOf } from '../records.ts'
import { givenName, withoutDirectionMarks } from '../text/directionMarks.ts'
import type { Translate } from '../text/translate.ts'
import { type ImMessage, readMessage } from './messages.ts'

type ImConversationKind = 'direct' | 'group' | 'self' | 'colleague-private' | 'assistant-private'

/** One conversation of the user's list. */
export interface ImConversation {
  id: string
  kind: ImConversationKind | (string & {})
  /** "file-transfer" for the chat of the user's own devices. */
  system?: string
  /** Of a group or a private AI chat. */
  title: string
  /** The other person of a direct chat. */
  peer: string
  peerBot: boolean
  pinned: boolean
  muted: boolean
  unread: number
  /** The user marked it unread. */
  unreadMark: boolean
  /** An unread message mentions the user. */
  atMe: boolean
  firstUnreadSeq?: number
  lastSeq: number
  last?: ImMessage
  /** How far the other person of a direct chat has read. */
  peerReadSeq: number
  memberCount: number
  agentCount: number
  /** Who is in the picture of a group. */
  faces: readonly string[]
  faceProfiles: Readonly<Record<string, unknown>>
  /** Changes with that picture. */
  facesVer?: string | number
  /** The organisation of a group, empty for none; missing when nobody knows. */
  orgId?: string
  colleagueId?: string
  currentModelLabel?: string
  assistantHostId?: string
  assistantAvatar?: string
  /** What the computer behind a private AI chat says of its work. */
  privateActivity?: unknown
}

const count = (value: unknown) => (Number.isSafeInteger(value) && Number(value) > 0 ? Number(value) : 0)

function pickTexts<Name extends string>(row: Record<string, unknown>, names: readonly Name[]) {
  const present = names.filter((name) => typeof row[name] === 'string')
  return Object.fromEntries(present.map((name) => [name, row[name]])) as { [Key in Name]?: string }
}

const optionalTexts = [
  'system',
  'orgId',
  'colleagueId',
  'currentModelLabel',
  'assistantHostId',
  'assistantAvatar',
] as const

/** A conversation of the relay's list, or of the phone's copy; one without id or kind is none. */
export function readConversation(row: unknown): ImConversation | undefined {
  if (!isRecord(row) || !textOf(row.id) || !textOf(row.kind)) return undefined
  const last = readMessage(row.last)
  const { faces, faceProfiles, facesVer, privateActivity } = row
  return {
    id: textOf(row.id),
    kind: textOf(row.kind),
    title: withoutDirectionMarks(textOf(row.title)),
    peer: textOf(row.peer),
    peerBot: row.peerBot === true,
    pinned: Boolean(row.pinned),
    muted: Boolean(row.muted),
    unread: count(row.unread),
    unreadMark: row.unreadMark === true,
    atMe: Boolean(row.atMe),
    lastSeq: count(row.lastSeq),
    peerReadSeq: count(row.peerReadSeq),
    memberCount: count(row.memberCount),
    agentCount: count(row.agentCount),
    faces: Array.isArray(faces) ? faces.filter((face) => typeof face === 'string') : [],
    faceProfiles: isRecord(faceProfiles) ? faceProfiles : {},
    ...pickTexts(row, optionalTexts),
    ...(count(row.firstUnreadSeq) && { firstUnreadSeq: count(row.firstUnreadSeq) }),
    ...((typeof facesVer === 'string' || typeof facesVer === 'number') && { facesVer }),
    ...(last && { last }),
    ...(privateActivity !== undefined && { privateActivity }),
  }
}

/** All readable rows, each conversation once; nothing for what isn't a list. */
export function readConversations(list: unknown): ImConversation[] | undefined {
  if (!Array.isArray(list)) return undefined
  const rows = new Map<string, ImConversation>()
  for (const value of list) {
    const row = readConversation(value)
    if (row && !rows.has(row.id)) rows.set(row.id, row)
  }
  return [...rows.values()]
}

/** The chat in which the user's devices pass each other files. */
export const isFileTransferChat = ({ system, kind }: Pick<ImConversation, 'kind' | 'system'>) =>
  system === 'file-transfer' && kind === 'self'

/** What a conversation is called where nobody's names are known. */
export function conversationLabel(
  row: Pick<ImConversation, 'kind' | 'peer' | 'system' | 'title'>,
  tr: Translate,
): string {
  if (isFileTransferChat(row)) return tr('文件传输助手')
  if (row.kind === 'group') return row.title || tr('群聊')
  return row.kind === 'colleague-private' || row.kind === 'assistant-private' ? row.title : row.peer
}

/** What a row calls one of those whose faces it shows. An AI's account says nothing to people. */
export function nameOfFace({ faceProfiles }: Pick<ImConversation, 'faceProfiles'>, account: string) {
  const profile = faceProfiles[account]
  return isRecord(profile) ? givenName(profile.name) : undefined
}
