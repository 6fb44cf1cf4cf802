import { definedFields } from '#shared/definedFields.ts'
import { filledText, isNumberBetween, isRecord, readRows } from '#shared/records.ts'
import { type IceOffer, validateIceOffer } from './iceOffer.ts'

const methods = [
  'remote.desktop.status',
  'remote.desktop.open',
  'remote.desktop.exchange',
  'remote.desktop.select-display',
  'remote.desktop.set-quality',
  'remote.desktop.set-frame-rate',
  'remote.desktop.close',
] as const

export type RemoteDesktopMethod = (typeof methods)[number]

/** The first is what a session begins with. */
export const remoteDesktopQualities = ['auto', 'standard', 'high', 'original'] as const
export type RemoteDesktopQuality = (typeof remoteDesktopQualities)[number]

/** The most pictures a second that a session may ask for; the first is what it begins with. */
export const remoteDesktopFrameRates = [30, 60, 90, 120] as const
export type RemoteDesktopFrameRate = (typeof remoteDesktopFrameRates)[number]

const isOneOf =
  <const Value>(values: readonly Value[]) =>
  (value: unknown): value is Value =>
    (values as readonly unknown[]).includes(value)

export const isRemoteDesktopMethod = isOneOf(methods)
export const isRemoteDesktopQuality = isOneOf(remoteDesktopQualities)
export const isRemoteDesktopFrameRate = isOneOf(remoteDesktopFrameRates)

/** A display of the controlled computer, its size in pixels. */
export interface RemoteDisplay {
  id: string
  /** May be empty. */
  name: string
  width: number
  height: number
  primary?: boolean
}

/** The video that the computer sends at the moment. */
export interface CaptureSize {
  width: number
  height: number
  frameRate?: number
}

const mostDisplays = 32
const longestSessionId = 256
const mostPixels = 65_536
const mostFrames = 240

const isAbove0 = (value: unknown, most: number): value is number =>
  isNumberBetween(value, 0, most) && value > 0

/** A size that a video can have; none at all is fine, too. */
const isValidCapture = (value: unknown): value is CaptureSize | undefined =>
  value === undefined ||
  (isRecord(value) &&
    isAbove0(value.width, mostPixels) &&
    isAbove0(value.height, mostPixels) &&
    (value.frameRate === undefined || isAbove0(value.frameRate, mostFrames)))

function readDisplay(value: unknown): RemoteDisplay | undefined {
  if (!isRecord(value)) return
  const { id, name, width, height } = value
  if (typeof id !== 'string' || typeof name !== 'string') return
  if (!isAbove0(width, Number.MAX_VALUE) || !isAbove0(height, Number.MAX_VALUE)) return
  return definedFields({ id, name, width, height, primary: value.primary === true || undefined })
}

/** The displays of an open session; one that can't be read makes the whole list useless. */
function readRemoteDisplays(value: unknown): RemoteDisplay[] | undefined {
  const displays = readRows(value, readDisplay)
  const whole = Array.isArray(value) && displays.length === value.length
  return whole && displays.length >= 1 && displays.length <= mostDisplays ? displays : undefined
}

/** Whether the computer lets itself be controlled, and what it can do. */
interface RemoteDesktopStatus {
  available: boolean
  enabled: boolean
  /** Why not, in the computer's words. */
  reason?: string
  displays: RemoteDisplay[]
  /** "win32", "darwin", … */
  platform?: string
  supportsDisplaySwitch: boolean
  supportsQualitySwitch: boolean
  supportsFrameRateSwitch: boolean
}

export const readRemoteDesktopStatus = (reply: Record<string, unknown>): RemoteDesktopStatus =>
  definedFields({
    available: reply.available === true,
    enabled: reply.enabled === true,
    reason: filledText(reply.reason),
    displays: readRows(reply.displays, readDisplay),
    platform: filledText(reply.platform),
    supportsDisplaySwitch: reply.supportsDisplaySwitch === true,
    supportsQualitySwitch: reply.supportsQualitySwitch === true,
    supportsFrameRateSwitch: reply.supportsFrameRateSwitch === true,
  })

/** What the computer shows in an open session. */
interface Shown {
  displays: RemoteDisplay[]
  capture?: CaptureSize
}

export interface OpenedRemoteDesktop extends Shown, IceOffer {
  selectedDisplayId?: string
  quality: RemoteDesktopQuality
  frameRate: RemoteDesktopFrameRate
}

/** The id under which the computer opened a session; it has to be closed even if the rest of the reply is useless. */
export function readRemoteSessionId(reply: Record<string, unknown>): string | undefined {
  const id = filledText(reply.sessionId)
  return id && id.length <= longestSessionId ? id : undefined
}

/** What an opened session offers; nothing when the phone can't connect with it. */
export function readOpenedRemoteDesktop(reply: Record<string, unknown>): OpenedRemoteDesktop | undefined {
  const ice = validateIceOffer(reply)
  const displays = readRemoteDisplays(reply.displays)
  if (!ice || !displays) return
  return {
    ...ice,
    ...definedFields({
      displays,
      selectedDisplayId: filledText(reply.selectedDisplayId),
      capture: isValidCapture(reply.capture) ? reply.capture : undefined,
    }),
    quality: isRemoteDesktopQuality(reply.quality) ? reply.quality : remoteDesktopQualities[0],
    frameRate: isRemoteDesktopFrameRate(reply.frameRate) ? reply.frameRate : remoteDesktopFrameRates[0],
  }
}

/** What a session shows after its display, quality or frame rate was changed. */
interface ChangedRemoteDesktop extends Shown {
  selectedDisplayId: string
  quality?: RemoteDesktopQuality
  frameRate?: RemoteDesktopFrameRate
}

/** Nothing when the reply doesn't tell what is shown now. Whether it is what was asked for, the caller knows. */
export function readChangedRemoteDesktop(reply: Record<string, unknown>): ChangedRemoteDesktop | undefined {
  const { selectedDisplayId, capture, quality, frameRate } = reply
  const displays = readRemoteDisplays(reply.displays)
  const selected = displays?.find((display) => display.id === selectedDisplayId)
  if (!displays || !selected || !isValidCapture(capture)) return
  if (quality !== undefined && !isRemoteDesktopQuality(quality)) return
  if (frameRate !== undefined && !isRemoteDesktopFrameRate(frameRate)) return
  return definedFields({ displays, selectedDisplayId: selected.id, capture, quality, frameRate })
}

/** What went wrong: a text of the app, or what the computer says in words of its own. */
export type DesktopText = string | { said: string }

/** Said for a friend's computer when the link to it is gone: what was asked for never left the phone. */
export const friendLinkIsGone = '远程协助已结束，请重新发起邀请。'

/** Refusals that mean the same whoever they come from. */
const knownRefusals = new Map([
  ['ACCOUNT_CHANGED', '账号已切换，请重新连接。'],
  ['ASSISTANCE_ENDED', '本次协助已结束，请重新发起邀请。'],
  ['ASSISTANCE_TIMEOUT', '远程协助响应超时，请重新发起邀请。'],
])

/** The computer, or whoever answers for it, refused; with a code the refusal is certain. */
export class RemoteDesktopRefusal extends Error {
  constructor(
    readonly said: string | undefined,
    readonly code?: string,
  ) {
    super(said ?? code ?? '电脑未返回可用的远程桌面结果，请更新电脑端后重试。')
  }

  get text(): DesktopText {
    const said = this.said ?? this.code
    return knownRefusals.get(this.code ?? '') ?? (said ? { said } : this.message)
  }
}

/** The reply, if the computer did what it was asked for; otherwise throws what it says. */
export function checkRemoteDesktopReply(reply: unknown): Record<string, unknown> {
  if (isRecord(reply) && reply.ok === true) return reply
  const { code, message } = isRecord(reply) ? reply : {}
  throw new RemoteDesktopRefusal(filledText(message), filledText(code))
}
