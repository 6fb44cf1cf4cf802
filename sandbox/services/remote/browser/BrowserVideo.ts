/*
 * Streams the picture of a browser to a phone over WebRTC, with a data channel beside it that
 * describes each new picture. The phone's offer is answered first; the video plays once the
 * phone's data channel opens, and drawing then asks look for the current page. The end may come at
 * any moment, even during the handshake, and is final, since #isOver is never reset.
 */
import { randomUUID } from 'node:crypto'
import { ShapeError } from '../../../core/shape.ts'
import { acceptPeer, type Peer } from '../peer/acceptPeer.ts'
import { Line } from '../peer/Line.ts'
import { Pixels } from '../peer/Pixels.ts'
import { PixelVideo } from '../peer/PixelVideo.ts'
import { loadRtc } from '../peer/rtc.ts'
import { drawMarker, markerHeight } from './marker.ts'

/** What a page looks like, and what is told about that. The same object means that nothing has changed. */
export interface Look {
  pixels: Pixels
  frame: { frameId: string; width: number; height: number }
}

const frameRate = 10
/** What is said last needs a moment to leave. */
const lastWordsMs = 100

/** The live picture of a browser, for one phone. */
export class BrowserVideo {
  readonly id = randomUUID()
  #peer: Peer | undefined
  #video: PixelVideo | undefined
  #line: Line | undefined
  #isOver = false
  #sequence = 0
  #shown: Look | undefined
  #picture = new Pixels(2, 2)

  constructor(
    private readonly look: () => Look,
    private readonly fault: (what: string) => void,
  ) {}

  get isPlaying() {
    return !!this.#line && !this.#isOver
  }

  async answer(offer: string) {
    if (!/^m=video /m.test(offer) || !/^m=application /m.test(offer))
      throw new ShapeError('an offer asks for a picture and a data channel')
    const video = new PixelVideo(await loadRtc(), () => this.#draw())
    // Kept before the handshake, since end() and #open may need it while acceptPeer is still under
    // way.
    this.#video = video
    const peer = await acceptPeer(offer, (connection) => {
      connection.addTrack(video.track)
      connection.addEventListener('datachannel', ({ channel }) => this.#open(new Line(connection, channel)))
    })
    this.#peer = peer
    // An end() during the handshake may have found no peer to close, so that is made up for here.
    if (this.#isOver) peer.close()
    return peer.answer
  }

  #open(line: Line) {
    const { channel } = line
    if (channel.label !== 'tovra-browser-video-v1') this.fault(`unknown data channel ${channel.label}`)
    this.#line = line
    channel.addEventListener('message', () => this.fault('a phone says nothing on this channel'))
    channel.addEventListener('close', () => this.end())
    this.#video?.play(this.#isOver ? 0 : frameRate)
  }

  /** Nothing comes through any more, though both ends are still there. */
  halt(isHalted: boolean) {
    if (this.#peer) this.#peer.detour.isHalted = isHalted
  }

  /** Tells the phone, where that still can hear it. */
  end() {
    // Closing the peer can close the channel, whose listener calls end() again.
    if (this.#isOver) return
    // Must come before #isOver is set, because #say is silent once isPlaying is false.
    this.#say({ type: 'closed' })
    this.#isOver = true
    this.#video?.stop()
    setTimeout(() => this.#peer?.close(), lastWordsMs)
  }

  tell(state: object) {
    this.#say({ type: 'state', state })
  }

  #draw() {
    const look = this.look()
    // Compares by identity: an unchanged look costs no copy and no message, and the sequence stays
    // where it is.
    if (look === this.#shown) return this.#picture
    this.#shown = look
    // The same number goes into the marker and the message, which ties a picture to its
    // description.
    this.#sequence++
    const { width, height } = look.pixels
    if (this.#picture.width !== width || this.#picture.height !== height + markerHeight)
      this.#picture = new Pixels(width, height + markerHeight)
    // Both pictures are equally wide, so the page fills the first rows and the marker's rows are
    // left after it: a page 800 high needs 800 + markerHeight.
    this.#picture.data.set(look.pixels.data)
    drawMarker(this.#picture, this.#sequence)
    this.#say({
      type: 'frame',
      sequence: this.#sequence,
      frame: look.frame,
      markerHeight,
      videoWidth: width,
      videoHeight: height + markerHeight,
      contentWidth: width,
      contentHeight: height,
    })
    return this.#picture
  }

  #say(message: object) {
    if (this.isPlaying) this.#line?.say({ streamId: this.id, ...message })
  }
}
