/*
 * Tests the strip that numbers a picture, and the receiver that matches numbered pictures with
 * packets. The strip tests write a number, damage or move the strip and read it again. The
 * receiver tests go through watch, which plays the computer, the peer and the pictures, and
 * collects callbacks in told and requests in signals. Time passes only through the manual clock,
 * so the limits can be checked to the tick.
 */
import { describe, expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { BrowserVideoReceiver } from './BrowserVideoReceiver.ts'
import { FrameMarker } from './FrameMarker.ts'
import type { VideoPicture } from './VideoPictures.ts'

describe('the number of a picture', () => {
  test.each([0, 1, 0x1234_5678, 0xffff_ffff])('%i is read as it was written', (sequence) => {
    expect(FrameMarker.decode(FrameMarker.encode(sequence), 256, 24)).toBe(sequence)
  })

  test.each([0x1_0000_0000, 1.5, -1])('%d is none', (sequence) => {
    expect(() => FrameMarker.encode(sequence)).toThrow('Invalid browser video sequence')
  })

  /** The middle of the cell of a bit. */
  const middle = (bit: number) => ((4 + (bit >> 5) * 8 + 3) * 256 + (bit % 32) * 8 + 3) * 4
  // Colours the four points that decode samples in a cell: one, its right neighbour 4 bytes on,
  // and the two below, 1024 bytes or one row of 256 points further. For bit 5 the first is at
  // column 43, row 7, so at byte 7340. Alpha stays as it is.
  const paint = (strip: Uint8ClampedArray, bit: number, [red, green, blue]: number[]) => {
    const at = middle(bit)
    for (const place of [at, at + 4, at + 1024, at + 1028]) strip.set([red!, green!, blue!], place)
  }

  // Grey has a mean of 128, between the limits 80 and 175. The colour spreads by 55, more than 48.
  // White in bit 20 is a clear cell, but it changes the number's highest byte, which is 0 for 7,
  // so the checksum no longer fits.
  test.each([
    ['grey', 5, [128, 128, 128]],
    ['coloured', 5, [255, 255, 200]],
    ['wrong', 20, [255, 255, 255]],
  ])('isn’t read from a strip with a cell that is %s', (_, bit, color) => {
    const strip = FrameMarker.encode(7)
    paint(strip, bit, color)
    expect(FrameMarker.decode(strip, 256, 24)).toBeUndefined()
  })

  test('stands at the lower left of a larger picture, and nowhere in a smaller one', () => {
    const stride = 300 * 4
    const pixels = new Uint8ClampedArray(stride * 40)
    const strip = FrameMarker.encode(99)
    // Puts the 24 rows of the strip under 16 empty ones, which makes the 40 rows of the picture.
    for (let row = 0; row < 24; row++)
      pixels.set(strip.subarray(row * 1024, row * 1024 + 1024), (16 + row) * stride)
    expect(FrameMarker.decode(pixels, 300, 40)).toBe(99)
    // A width of 299 with rows of 1200 bytes leaves 4 bytes over in each row, so this fails if the
    // stride is taken from the width.
    expect(FrameMarker.decode(pixels, 299, 40, stride)).toBe(99)
    expect(FrameMarker.decode(strip, 255, 24)).toBeUndefined()
    expect(FrameMarker.decode(strip, 256, 23)).toBeUndefined()
  })
})

interface Frame {
  frameId: string
}

/** A computer that shows its browser; the test sends the pictures and what is told of them. */
async function watch({ start = { ok: true } as object | Promise<object> | Error } = {}) {
  const clock = new ManualClock()
  const told: string[] = []
  const signals: string[] = []
  let beat: object | Promise<object> = { ok: true }
  const channel: Partial<RTCDataChannel> = { close: vi.fn() }
  const peer = {
    iceGatheringState: 'complete',
    localDescription: { sdp: 'v=0' },
    connectionState: 'connected',
    addTransceiver: vi.fn(),
    createDataChannel: () => channel,
    createOffer: async () => ({}),
    setLocalDescription: async () => {},
    setRemoteDescription: async () => {},
    close: vi.fn(),
  }
  let show = (_: VideoPicture) => {}
  const pictures = { attach: vi.fn(), play: vi.fn(), show: vi.fn(), still: vi.fn(), stop: vi.fn() }
  const receiver = new BrowserVideoReceiver<Frame>(
    {
      async signal(video) {
        signals.push(video.action)
        if (video.action === 'ice') return { ok: true, video: { iceServers: [] } }
        if (video.action === 'heartbeat') return beat
        if (video.action === 'stop') return {}
        if (start instanceof Error) throw start
        // ok comes from start, spread last; a promise given as start holds the whole answer back
        // until the test resolves it.
        return { video: { answer: { type: 'answer', sdp: '' }, streamId: 's' }, ...(await start) }
      },
      readFrame: (frame) => frame as Frame,
      state: (state) => told.push(`state ${state}`),
      frame: ({ frameId }) => told.push(frameId),
      fallback: () => told.push('fallback'),
    },
    {
      clock,
      createPeer: () => peer as unknown as RTCPeerConnection,
      createPictures: ({ picture }) => {
        // Takes the receiver's own listener, so a test can report a picture without any video.
        show = picture
        return pictures
      },
    },
  )
  void receiver.start()
  // Lets the requests and the offer run through, so that by default a test begins with the stream
  // "s" already watched.
  await settled()
  const size = { videoWidth: 600, videoHeight: 824, contentWidth: 600, contentHeight: 800 }
  return {
    receiver,
    clock,
    told,
    signals,
    pictures,
    peer,
    answerBeats: (reply: typeof beat) => (beat = reply),
    picture: (sequence: number | undefined) => show({ sequence, width: 600, height: 824 }),
    say: (message: object) =>
      channel.onmessage!.call(
        channel as RTCDataChannel,
        { data: JSON.stringify({ streamId: 's', ...message }) } as MessageEvent,
      ),
    // The sizes fit together: 800 rows of page and 24 of strip make 824. Fields in more replace
    // these to spoil a packet.
    packet: (sequence: number, more: object = {}) => ({
      type: 'frame',
      sequence,
      frame: { frameId: `f${sequence}`, width: 600, height: 800 },
      markerHeight: 24,
      ...size,
      ...more,
    }),
  }
}

describe('a live picture', () => {
  // Picture 1 finds its packet waiting, while picture 2 has to wait for its own. The second
  // picture(2) is drawn but not told again, hence three calls of show and only two frames.
  test('is shown once it is known what it shows, whichever comes first', async () => {
    const { receiver, told, picture, say, packet, pictures } = await watch()
    say(packet(1, { state: 'ai' }))
    expect(receiver.active).toBe(false)
    picture(1)
    picture(2)
    expect(receiver.currentFrame()).toBeUndefined()
    say(packet(2))
    picture(2)
    expect(receiver.currentFrame()).toEqual({ frameId: 'f2', width: 600, height: 800 })
    expect(told).toEqual(['state ai', 'f1', 'f2'])
    expect(pictures.show).toHaveBeenCalledTimes(3)
    picture(undefined)
    expect(receiver.currentFrame()).toBeUndefined()
  })

  // All but "another video" are refused while the packet is read: a page of 801 rows, for example,
  // exceeds 824 - 24 = 800. The other stream's packet is well formed but doesn't belong to "s".
  test.each([
    ['another strip', { markerHeight: 16 }],
    ['a page that is too high', { contentHeight: 801, frame: { frameId: 'f', width: 600, height: 801 } }],
    ['two widths', { frame: { frameId: 'f', width: 599, height: 800 } }],
    ['another video', { streamId: 'other' }],
    ['a page without a name', { frame: { width: 600, height: 800 } }],
  ])('is not shown for %s', async (_, more) => {
    const { told, picture, say, packet } = await watch()
    say(packet(1, more))
    picture(1)
    expect(told).toEqual([])
  })

  test('forgets what was told too long ago', async () => {
    const { told, picture, say, packet } = await watch()
    // These are 65 packets, one more than are kept, so number 0 is forgotten and 1 is the oldest
    // left.
    for (let sequence = 0; sequence < 65; sequence++) say(packet(sequence))
    picture(0)
    picture(1)
    expect(told).toEqual(['f1'])
  })

  // The times are the ticks at which the end is due: every 2 seconds silence is compared with 15
  // 000 ms before the first picture and 8000 after it, which gives 16 000 and 10 000. The first
  // heartbeat also falls at 10 000.
  test.each<[string, number, (video: Awaited<ReturnType<typeof watch>>) => void]>([
    ['shows nothing at first', 16_000, () => {}],
    [
      'stands still',
      10_000,
      ({ say, packet, picture }) => {
        say(packet(1))
        picture(1)
      },
    ],
    ['isn’t known to the computer any more', 10_000, ({ answerBeats }) => void answerBeats({ ok: false })],
    ['is ended there', 0, ({ say }) => say({ type: 'closed' })],
  ])('gives way when it %s', async (_, afterMs, happen) => {
    const video = await watch()
    happen(video)
    // Stops at 13 999 or 7999 ms, just before the last tick that must still pass, and then goes on
    // to the due time.
    await video.clock.advance(Math.max(0, afterMs - 2001))
    if (afterMs) expect(video.told).not.toContain('fallback')
    await video.clock.advance(2001)
    expect(video.told.filter((what) => what === 'fallback')).toHaveLength(1)
    expect(video.signals.at(-1)).toBe('stop')
    expect(video.peer.close).toHaveBeenCalledOnce()
    expect(video.clock.pending).toBe(0)
  })

  test('gives way when there is none', async () => {
    const { told, signals } = await watch({ start: new Error('too old') })
    expect(told).toEqual(['fallback'])
    // No "stop" follows, because the failed start never gave a stream name.
    expect(signals).toEqual(['ice', 'start'])
  })

  test('that begins after somebody has left is ended', async () => {
    let answer = (_: object) => {}
    const { receiver, told, signals } = await watch({ start: new Promise((resolve) => (answer = resolve)) })
    receiver.stop()
    answer({ ok: true })
    await settled()
    // The "stop" is sent only when the late answer brings the name; leaving by oneself calls no
    // fallback.
    expect(signals).toEqual(['ice', 'start', 'stop'])
    expect(told).toEqual([])
  })
})
