import { randomUUID } from 'node:crypto'
import { ShapeError } from '../../../core/shape.ts'
import { acceptPeer, type Peer } from '../peer/acceptPeer.ts'
import { Line } from '../peer/Line.ts'
import { Pixels } from '../peer/Pixels.ts'
import { PixelVideo } from '../peer/PixelVideo.ts'
import { loadRtc } from '../peer/rtc.ts'
import { SoundTrack } from '../peer/SoundTrack.ts'
import { ControlChannel } from './ControlChannel.ts'
import { captureOf, type Display, type FrameRate, type Quality } from './displays.ts'
import type { Input } from './inputs.ts'

/** The computer as a session needs it. */
export interface Shown {
  paint(pixels: Pixels, display: Display): void
  apply(input: Input): void
  /** Lets go of everything that was held for the phone. */
  release(): void
  /** The phone said something that the computer doesn't know. */
  fault(what: string): void
  /** The connection is gone for good. */
  over(session: DesktopSession): void
}

const notes = [262, 330, 392, 494, 440, 392, 330, 294]

/** A quiet tune, two notes a second. */
function tune(second: number) {
  const note = notes[Math.floor(second * 2) % notes.length]!
  return Math.sin(second * 2 * Math.PI * note) * 0.2 * (1 - ((second * 2) % 1))
}

/** One phone that looks at the computer and works on it. */
export class DesktopSession {
  readonly id = randomUUID()
  quality: Quality = 'auto'
  frameRate: FrameRate = 30
  #isOver = false
  #peer: Peer | undefined
  #control: ControlChannel | undefined
  #video: PixelVideo | undefined
  #sound: SoundTrack | undefined

  constructor(
    public display: Display,
    readonly expiresAt: number,
    private readonly computer: Shown,
  ) {}

  get capture() {
    return { ...captureOf(this.display, this.quality), frameRate: this.frameRate }
  }

  get isConnected() {
    return this.#peer?.connection.connectionState === 'connected'
  }

  get sound() {
    return this.#control?.sound
  }

  async exchange(offer: string) {
    checkOffer(offer)
    if (this.#video) throw new ShapeError('a session exchanges one offer')
    const rtc = await loadRtc()
    const video = new PixelVideo(rtc, () => this.#draw())
    const sound = /^m=audio /m.test(offer) ? new SoundTrack(rtc, tune) : undefined
    this.#video = video
    this.#sound = sound
    const peer = await acceptPeer(offer, (connection) => {
      connection.addTrack(video.track)
      if (sound) connection.addTrack(sound.track)
      connection.addEventListener('datachannel', ({ channel }) => {
        this.#control = new ControlChannel(new Line(connection, channel), sound, this.computer)
        channel.addEventListener('close', () => this.#hungUp())
      })
      connection.addEventListener('connectionstatechange', () => this.#connectionChanged())
    })
    this.#peer = peer
    if (this.#isOver) peer.close()
    return peer.answer
  }

  /** Sends as many pictures a second as it is set to, as long as there is somebody to see them. */
  play() {
    this.#video?.play(this.isConnected ? this.frameRate : 0)
  }

  /** Nothing comes through any more, though both ends are still there. */
  halt(isHalted: boolean) {
    if (this.#peer) this.#peer.detour.isHalted = isHalted
  }

  /** Takes no more input, for this reason. */
  refuse(message: string) {
    this.#control?.refuse(message)
  }

  close() {
    this.#isOver = true
    this.#video?.stop()
    this.#sound?.stop()
    this.#peer?.close()
    this.computer.release()
  }

  #pixels = new Pixels(2, 2)

  #draw() {
    const { width, height } = this.capture
    if (this.#pixels.width !== width || this.#pixels.height !== height)
      this.#pixels = new Pixels(width, height)
    this.computer.paint(this.#pixels, this.display)
    return this.#pixels
  }

  #connectionChanged() {
    this.play()
    if (this.#peer?.connection.connectionState === 'failed') this.computer.over(this)
  }

  #hungUp() {
    this.#video?.play(0)
    this.#sound?.silence()
    this.computer.release()
  }
}

/** All addresses have to stand in the offer, since none come later. */
function checkOffer(sdp: string) {
  const media = sdp.split(/^(?=m=)/m).slice(1)
  const has = (kind: string) => media.some((section) => section.startsWith(`m=${kind} `))
  if (!has('video') || !has('application'))
    throw new ShapeError('an offer asks for a picture and a data channel')
  const active = media.filter((section) => /^m=\S+ [1-9]/.test(section) && section.includes('a=ice-ufrag:'))
  if (!active.every((section) => section.includes('a=end-of-candidates')))
    throw new ShapeError('each medium of an offer ends its candidates')
}
