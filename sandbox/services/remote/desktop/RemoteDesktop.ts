/*
 * Plays the remote desktop of one computer. A command is matched by name, its params are read by
 * the shape that belongs to it, and it is then answered for the computer or passed to the session
 * it names. Sessions stay in a map from open until end, and they share one PlayedDesktop, so what
 * one phone does is seen by the others. Expected failures are returned as a code with a message,
 * while malformed input throws.
 */
import type { Computer } from '../../../computer/computer.ts'
import { object, oneOf, optional, type Reader, ShapeError, text } from '../../../core/shape.ts'
import { stateOf } from '../../../core/stateOf.ts'
import { DesktopSession } from './DesktopSession.ts'
import { type Display, displays, type FrameRate, frameRates, type Quality, qualities } from './displays.ts'
import { PlayedDesktop } from './PlayedDesktop.ts'
import { paintDesktop } from './paintDesktop.ts'

const refusal = (code: string, message: string) => ({ ok: false, code, message })

const requestId: Reader<string> = (value, name) => {
  const given = text(value, name)
  // Takes a UUID in lower case, or a form such as desktop-17-a3f.
  if (/^(?:[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}|desktop-\d+-[\da-z]+)$/.test(given)) return given
  throw new ShapeError(`${name} is no id of a request: ${given}`)
}

const named = { sessionId: text }

/**
 * The shape of each command's params. The keys also make up the list of methods that answer
 * accepts, so a command added here without a case of its own ends up in #change.
 */
const answers = {
  'remote.desktop.status': object({}),
  'remote.desktop.open': object({ requestId, displayId: optional(text) }),
  'remote.desktop.exchange': object({ ...named, offer: object({ type: oneOf('offer'), sdp: text }) }),
  'remote.desktop.close': object(named),
  'remote.desktop.select-display': object({ ...named, displayId: text }),
  'remote.desktop.set-quality': object({ ...named, quality: oneOf(...qualities) }),
  'remote.desktop.set-frame-rate': object({ ...named, frameRate: oneOf(...frameRates) }),
}

type Method = keyof typeof answers
type Change = { sessionId: string; displayId?: string; quality?: Quality; frameRate?: FrameRate }
export const remoteDesktopMethodNames = Object.keys(answers) as Method[]

/** A computer that can be seen and used from afar, by its owner or by a friend. */
export class RemoteDesktop {
  readonly played = new PlayedDesktop()
  readonly sessions = new Map<string, DesktopSession>()
  /** What its owner has set. */
  isEnabled = true
  /** How long a phone may take to connect. */
  offerMs = 600_000
  /** Why nobody gets in. */
  refusal: string | undefined
  /** What becomes of the next change of display, quality or frame rate. */
  nextChange: 'unanswered' | 'refused' | undefined

  constructor(private readonly computer: Computer) {}

  /** Answers one of the commands, to whoever it came from; throws a `ShapeError` when it makes no sense. */
  async answer(method: string, params: unknown, fault: (what: string) => void): Promise<object> {
    const known = oneOf(...remoteDesktopMethodNames)(method, 'method')
    switch (known) {
      case 'remote.desktop.status':
        answers[known](params, 'params')
        return this.#status()
      case 'remote.desktop.open':
        return this.#open(answers[known](params, 'params').displayId, fault)
      case 'remote.desktop.exchange':
        return this.#within(answers[known](params, 'params'), (session, { offer }) =>
          this.#exchange(session, offer.sdp),
        )
      case 'remote.desktop.close':
        return this.#within(answers[known](params, 'params'), (session) => {
          this.end(session)
          return { ok: true }
        })
      // What is left are the changes of display, quality and frame rate. They differ only in the
      // field they bring, so one method serves them.
      default:
        return this.#within(answers[known](params, 'params'), (session, change) =>
          this.#change(session, change),
        )
    }
  }

  #within<Params extends { sessionId: string }>(
    params: Params,
    action: (session: DesktopSession, params: Params) => object | Promise<object>,
  ) {
    const session = this.sessions.get(params.sessionId)
    // An id that was never given out and one whose session has ended get the same refusal.
    return session ? action(session, params) : refusal('SESSION_CLOSED', '远程桌面会话已结束。')
  }

  end(session: DesktopSession) {
    // delete is true only while the session is still in the map, so a session that is ended twice
    // is closed once.
    if (this.sessions.delete(session.id)) session.close()
  }

  #status() {
    // On Linux or in the cloud the answer leaves out displays and abilities, and enabled is false
    // whatever the owner has set.
    const available = this.computer.platform !== 'linux' && !this.computer.isCloud
    const abilities = {
      supportsDisplaySwitch: true,
      supportsQualitySwitch: true,
      supportsFrameRateSwitch: true,
    }
    return {
      ok: true,
      available,
      enabled: available && this.isEnabled,
      platform: this.computer.platform,
      ...(available && { displays, ...abilities }),
    }
  }

  #open(displayId: string | undefined, fault: (what: string) => void) {
    if (this.refusal) return refusal('ACCESS_DENIED', this.refusal)
    // Without a displayId the first display is taken. An id that isn't in the list is refused and
    // doesn't fall back to the first.
    const display = displayId ? displays.find(({ id }) => id === displayId) : displays[0]
    if (!display) return refusal('DISPLAY_NOT_FOUND', '选择的显示器已断开或不可采集。')
    const expiresAt = this.computer.clock.now() + this.offerMs
    const { played } = this
    // The session reaches the computer only through these callbacks. Name and time are read anew
    // for each picture, so they don't freeze at the moment of opening.
    const session = new DesktopSession(display, expiresAt, {
      paint: (pixels, shown) =>
        paintDesktop(pixels, played, shown, this.computer.name, this.computer.clock.now()),
      apply: (input) => played.apply(input),
      release: () => played.release(),
      over: (ended) => this.end(ended),
      fault,
    })
    this.sessions.set(session.id, session)
    const way = { iceServers: [], relayNode: 'sandbox', relayAvailable: false, expiresAt }
    return { ok: true, sessionId: session.id, ...way, ...shownBy(session) }
  }

  async #exchange(session: DesktopSession, offer: string) {
    // The last moment already counts as too late: opened at 1,000 with 600,000 to spare, an offer
    // at 601,000 is refused, and its session ends.
    if (this.computer.clock.now() >= session.expiresAt) {
      this.end(session)
      return refusal('SESSION_EXPIRED', '连接信息已过期，请重新连接。')
    }
    return { ok: true, answer: await session.exchange(offer) }
  }

  #change(session: DesktopSession, { sessionId: _, displayId, ...settings }: Change) {
    const next = this.nextChange
    // Used up by this change whatever comes of it, even when the display turns out to be unknown.
    this.nextChange = undefined
    if (next === 'refused') return refusal('CAPTURE_FAILED', '电脑暂时无法切换。')
    // A change of quality or frame rate brings no displayId and keeps the display of the session.
    const display = displayId ? displays.find(({ id }) => id === displayId) : session.display
    if (!display) return refusal('DISPLAY_NOT_FOUND', '选择的显示器已断开或不可采集。')
    // sessionId was split off in the parameters, so it isn't written onto the session as a
    // property.
    Object.assign(session, settings, { display } satisfies { display: Display })
    // Hands the frame rate to the video, which would otherwise keep the old one. Display and
    // quality are read from the session at each drawing and need no such step.
    session.play()
    // An unanswered change has been carried out all the same; the phone just never hears of it.
    return next === 'unanswered'
      ? new Promise<never>(() => {})
      : { ok: true, sessionId: session.id, ...shownBy(session) }
  }
}

/**
 * What a phone is told of a session after opening it and after each change that is answered, so
 * both replies have the same fields.
 */
const shownBy = ({ display, quality, frameRate, capture }: DesktopSession) => ({
  displays,
  selectedDisplayId: display.id,
  quality,
  frameRate,
  capture,
})

export const remoteDesktopOf = stateOf((computer: Computer) => new RemoteDesktop(computer))
