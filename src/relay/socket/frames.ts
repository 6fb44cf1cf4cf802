import { filledText, isRecord } from '#shared/records.ts'

/** One of the user's computers as the relay lists it. */
export interface HostRow {
  /** The address of frames to and from this computer. */
  device: string
  /** Empty when nobody gave it one. */
  name: string
  online: boolean
  version?: string
  /** "darwin", "win32", "linux" and others. */
  platform?: string
  client?: 'desktop' | 'cli'
  /** How it keeps its data; "file" is the makeshift. */
  storage?: 'sqlite' | 'file'
}

/** A frame as the relay sends it: `t` names its type, the rest is read by whoever takes that type. */
export interface RelayFrame {
  t: string
  [field: string]: unknown
}

/** A chat message on its way to the relay; only its id matters here. */
export interface ImSendArgs {
  id?: string
  [field: string]: unknown
}

export type OutgoingFrame =
  | { t: 'ping' }
  | { t: 'to-host'; host: string; payload: string }
  | { t: 'im-send'; id: string; args: ImSendArgs }
  | { t: 'rename-host'; device: string; name: string }
  | { t: 'forget-host'; device: string }
  | { t: 'friend-remote-bind'; sessionId: string; publicKey: unknown }
  | { t: 'friend-remote-to-host'; sessionId: string; payload: string }
  | { t: 'friend-remote-end'; sessionId: string }

/** The plaintext of what goes to a computer. */
export interface HostCommand {
  id: string
  method: string
  params: object
}

/** The plaintext of what a computer sends: the answer to a command, an event of one, or a notice. */
export interface HostMessage {
  id?: unknown
  ok?: unknown
  result?: unknown
  error?: unknown
  event?: unknown
  done?: unknown
}

/** Something changed in the user's messaging. `event` says what; each event uses a few of the other fields. */
export interface ImEvent {
  event?: string
  op?: string
  id?: string
  conv?: string
  seq?: number
  from?: string
  username?: string
  nickname?: string
  avatarVer?: unknown
  mentioned?: boolean
  completion?: { kind?: string }
  sys?: boolean
  privateMessage?: boolean
  privateTextSeq?: number
  blocked?: boolean
  bot?: boolean
  request?: boolean
}

export interface TablesEvent {
  event?: string
  table?: string
  rev?: number
  username?: string
  cell?: unknown
}

export interface DocsEvent {
  event?: string
  doc?: string
  rev?: number
  username?: string
  block?: unknown
}

export interface DriveEvent {
  event?: string
  /** Empty for the personal drive. */
  conv?: string
}

export interface OaEvent {
  event?: string
  org?: string
  approval?: unknown
}

const imFields = [
  'event',
  'op',
  'id',
  'conv',
  'seq',
  'from',
  'username',
  'nickname',
  'avatarVer',
  'mentioned',
  'completion',
  'sys',
  'privateMessage',
  'privateTextSeq',
  'blocked',
  'bot',
  'request',
] as const satisfies (keyof ImEvent)[]

function pick<Event>(frame: RelayFrame, fields: readonly (keyof Event & string)[]) {
  const present = fields.filter((field) => frame[field] !== undefined)
  return Object.fromEntries(present.map((field) => [field, frame[field]])) as Event
}

export const imEvent = (frame: RelayFrame) => pick<ImEvent>(frame, imFields)
export const tablesEvent = (frame: RelayFrame) =>
  pick<TablesEvent>(frame, ['event', 'table', 'rev', 'username', 'cell'])
export const docsEvent = (frame: RelayFrame) =>
  pick<DocsEvent>(frame, ['event', 'doc', 'rev', 'username', 'block'])
export const driveEvent = (frame: RelayFrame) => pick<DriveEvent>(frame, ['event', 'conv'])
export const oaEvent = (frame: RelayFrame) => pick<OaEvent>(frame, ['event', 'org', 'approval'])

/** The frame in one socket message, or undefined for anything else. */
export function readFrame(data: unknown): RelayFrame | undefined {
  try {
    const frame: unknown = JSON.parse(typeof data === 'string' ? data : String(data))
    return isRecord(frame) && typeof frame.t === 'string' ? (frame as RelayFrame) : undefined
  } catch {
    return undefined
  }
}

/** The computers of a "hosts" frame; a row that can't be addressed is left out. */
export function readHostRows(value: unknown): HostRow[] {
  if (!Array.isArray(value)) return []
  return value.flatMap((row: unknown): HostRow[] => {
    const device = isRecord(row) && filledText(row.device)
    if (!device) return []
    const { version, platform, client, storage } = row
    return [
      {
        device,
        name: filledText(row.name) ?? '',
        online: row.online === true,
        ...(filledText(version) && { version: filledText(version) }),
        ...(filledText(platform) && { platform: filledText(platform) }),
        ...((client === 'desktop' || client === 'cli') && { client }),
        ...((storage === 'sqlite' || storage === 'file') && { storage }),
      },
    ]
  })
}

/** The frame as it goes over the socket. A payload has nothing to escape, and a large one is long to search. */
export function frameText(frame: OutgoingFrame) {
  if (frame.t !== 'to-host') return JSON.stringify(frame)
  return `{"t":"to-host","host":${JSON.stringify(frame.host)},"payload":"${frame.payload}"}`
}

/** The id of a new command, from 0 <= `random` < 1. */
export const commandId = (deviceId: string | undefined, now: number, random: number) =>
  `c-${deviceId ?? 'x'}-${now.toString(36)}-${random.toString(36).slice(2, 8).padEnd(6, '0')}`
