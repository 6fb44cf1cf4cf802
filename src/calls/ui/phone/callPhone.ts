import type { Clock } from '#platform/clock.ts'
import type {
  callServiceHeartbeat,
  canDrawOverlays,
  onCallRoute,
  openOverlaySettings,
  setCallSpeaker,
  startCallService,
  stopCallService,
} from '#platform/plugins/backgroundService.ts'
import type { CallTraceValues } from '../../engine/coordinatorIo.ts'

/** What an Android phone does for a call. */
export interface CallPhone {
  setSpeaker: typeof setCallSpeaker
  onRoute: typeof onCallRoute
  startService: typeof startCallService
  heartbeat: typeof callServiceHeartbeat
  stopService: typeof stopCallService
  canDrawOverlays: typeof canDrawOverlays
  openOverlaySettings: typeof openOverlaySettings
}

/** What each of the phone's parts in a call is given. */
export interface PartOfPhone {
  /** None in a browser and on an iPhone, where the system does all this by itself. */
  phone: CallPhone | undefined
  clock: Clock
  trace: (event: string, values?: CallTraceValues) => void
  isLive: () => boolean
  /** What the part has to say has changed. */
  changed: () => void
}

const longestCode = 80

/** A text as one word of the log. */
export const codeOf = (text: string | undefined) =>
  text === undefined ? undefined : text.replace(/\s+/g, '_').slice(0, longestCode) || 'error'

export const withReason = (text: string, reason: string | undefined) => (reason ? `${text}：${reason}` : text)
