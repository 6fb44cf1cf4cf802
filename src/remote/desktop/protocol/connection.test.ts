/*
 * Runs descriptions, the gathering of addresses and the connection's statistics against made-up
 * data, with no real WebRTC connection. Small builders put SDP text and statistics reports
 * together, so a case states only what matters to it. Where time counts, a fake peer sends the
 * events and a hand-moved clock lets the deadlines pass, so the order of events and advances in a
 * test is the timeline it checks.
 */
import { describe, expect, test } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { describeLocalOffer, gatherLocalOffer, hasRelayCoverage } from './offer.ts'
import { ReceivedFrameRateMeter, selectedRoute } from './statistics.ts'

/**
 * Each line ends in CRLF, the last one too, so sections can be joined by plain concatenation and
 * compared exactly with the result.
 */
const lines = (...texts: string[]) => texts.map((text) => `${text}\r\n`).join('')
/**
 * The defaults make a usable address: component 1, UDP and a port above 0. What is given as more
 * follows the type directly and has to bring its own leading space.
 */
const candidate = (type: string, { component = 1, transport = 'udp', port = 50_000, more = '' } = {}) =>
  `a=candidate:1 ${component} ${transport} 2113937151 f3a1.local ${port} typ ${type}${more}`
/**
 * Port 9 and the ufrag line make the medium count as in use. An empty mid leaves the a=mid line
 * out altogether.
 */
const media = (kind: string, mid: string, ...more: string[]) =>
  lines(`m=${kind} 9 UDP/TLS/RTP/SAVPF 96`, 'a=ice-ufrag:abcd', ...(mid ? [`a=mid:${mid}`] : []), ...more)
/**
 * The bundle names only 0 and 1, so a medium called 2, or one without a name, stands outside it.
 */
const head = lines('v=0', 'a=group:BUNDLE 0 1')

describe('the phone’s description', () => {
  test('says of every medium in use, once, that no more addresses come', () => {
    const done = 'a=end-of-candidates'
    const unused = lines('m=audio 0 UDP/TLS/RTP/SAVPF 0', 'a=ice-ufrag:abcd')
    // The video lacks the closing line and gets it, the application has it already, and the audio
    // has port 0 and stays untouched in spite of its ufrag.
    const sdp = head + media('video', '0', candidate('host')) + media('application', '1', done) + unused
    expect(describeLocalOffer({ type: 'offer', sdp })).toEqual({
      type: 'offer',
      sdp: head + media('video', '0', candidate('host'), done) + media('application', '1', done) + unused,
    })
  })

  // An address over TCP counts only when its tcptype is passive or so, since an active one cannot
  // be called. The upper-case TCP shows that case does not matter.
  test.each([
    ['none', null, '未生成 WebRTC 连接描述。'],
    ['a rollback', { type: 'rollback', sdp: head }, '未生成 WebRTC 连接描述。'],
    ['no address', '', 'ICE 未收集到可用网络候选，请检查本机网络、VPN 或中转配置。'],
    ['an address for another component', candidate('host', { component: 2 }), 'ICE 未收集到'],
    ['an address without a port', candidate('host', { port: 0 }), 'ICE 未收集到'],
    [
      'an address that only calls',
      candidate('host', { transport: 'tcp', more: ' tcptype active' }),
      'ICE 未收集到',
    ],
    [
      'an address that can be called',
      candidate('host', { transport: 'TCP', more: ' tcptype passive' }),
      undefined,
    ],
  ] as const)('with %s', (_, given, message) => {
    const description =
      typeof given === 'string' ? { type: 'offer' as const, sdp: media('video', '0', given) } : given
    const describe = () => describeLocalOffer(description)
    // A text given to toThrow has to be only a part of the message, so the later cases state just
    // its beginning.
    if (message) expect(describe).toThrow(message)
    else expect(describe).not.toThrow()
  })
})

// One relay is enough for the whole bundle: medium 1 has no address but shares that of medium 0.
// Without any medium the answer has to be false, though a check of every medium in an empty list
// would pass.
test.each([
  ['no medium has one', head + media('video', '0', candidate('host')), false],
  [
    'a bundled medium shares it',
    head + media('video', '0', candidate('relay')) + media('application', '1'),
    true,
  ],
  [
    'a medium outside the bundle lacks it',
    head + media('video', '0', candidate('relay')) + media('audio', '2'),
    false,
  ],
  [
    'a medium without a name lacks it',
    head + media('video', '0', candidate('relay')) + media('audio', ''),
    false,
  ],
  ['there is no medium', head, false],
])('covered by a relay: %s', (_, sdp, covered) => expect(hasRelayCoverage(sdp)).toBe(covered))

/** A connection that gathers what a test gives it. */
class Gathering extends EventTarget {
  iceGatheringState = 'gathering'
  signalingState = 'have-local-offer'
  connectionState = 'new'
  /**
   * With no medium in it yet, the description is not covered when gathering first looks at it.
   */
  localDescription = { type: 'offer', sdp: head }

  change(event: string, fields: Partial<Gathering>) {
    // The fields have to be set before the event goes out: the listener runs during the dispatch
    // and reads the peer, not the event.
    Object.assign(this, fields)
    this.dispatchEvent(new Event(event))
  }

  /**
   * Each find appends a whole video section, again with mid 0. A host section followed by a relay
   * section is still covered, because both names lie in the bundle.
   */
  finds(type: string) {
    this.change('icecandidate', {
      localDescription: {
        type: 'offer',
        sdp: this.localDescription.sdp + media('video', '0', candidate(type)),
      },
    })
  }
}

describe('gathering', () => {
  const gather = () => {
    const peer = new Gathering()
    const clock = new ManualClock()
    const result = { state: 'waiting' }
    // Success and failure both end up as one text, and handling the rejection here keeps it from
    // surfacing as an unhandled one.
    const settle = (state: string) => () => {
      result.state = state
    }
    // Passing undefined selects the default deadline, which the test of 12 s relies on.
    const gathered = gatherLocalOffer(peer as unknown as RTCPeerConnection, undefined, clock)
    void gathered.then(settle('done'), (error: Error) => settle(error.message)())
    return { peer, clock, result }
  }

  // The host address starts no wait. The relay at 1000 ms does, and the second one at 1300 ms does
  // not start it anew, so the end comes at 1400 ms: still waiting at 1399, done one later.
  test('ends 400 ms after the first way over a relay', async () => {
    const { peer, clock, result } = gather()
    peer.finds('host')
    await clock.advance(1000)
    peer.finds('relay')
    await clock.advance(300)
    peer.finds('relay')
    await clock.advance(99)
    expect(result.state).toBe('waiting')
    await clock.advance(1)
    expect(result.state).toBe('done')
    // The 12 s deadline was still running at the end and must have been cancelled too.
    expect(clock.pending).toBe(0)
  })

  // A host address never gives relay coverage, so only the deadline can end this, and the one
  // address suffices for a description.
  test('takes what is there after 12 s', async () => {
    const { peer, clock, result } = gather()
    peer.finds('host')
    await clock.advance(11_999)
    expect(result.state).toBe('waiting')
    await clock.advance(1)
    expect(result.state).toBe('done')
  })

  test.each([
    ['is complete', 'icegatheringstatechange', { iceGatheringState: 'complete' }, 'done'],
    ['is closed', 'signalingstatechange', { signalingState: 'closed' }, '连接已断开。'],
    ['fails', 'connectionstatechange', { connectionState: 'failed' }, '连接已断开。'],
  ])('ends when the connection %s', async (_, event, fields, state) => {
    const { peer, clock, result } = gather()
    peer.finds('host')
    peer.change(event, fields)
    // No time passes, but waiting lets the promise callbacks run before the result is read.
    await clock.advance(0)
    expect(result.state).toBe(state)
  })
})

/**
 * Reports are found by id, and a later one replaces an earlier one with the same id, as happens to
 * l-host in the known ends.
 */
const statsOf = (...reports: { id: string; [field: string]: unknown }[]) =>
  new Map(reports.map((report) => [report.id, report])) as unknown as RTCStatsReport

describe('the way of the picture', () => {
  const ends = (local: string, remote: string) => [
    { id: `l-${local}`, type: 'local-candidate', candidateType: local },
    { id: `r-${remote}`, type: 'remote-candidate', candidateType: remote },
  ]
  const pair = (id: string, local: string, remote: string, more: object = {}) => ({
    id,
    type: 'candidate-pair',
    localCandidateId: `l-${local}`,
    remoteCandidateId: `r-${remote}`,
    ...more,
  })
  const won = { state: 'succeeded', nominated: true }
  const direct = pair('1', 'host', 'host', won)
  const relayed = pair('2', 'host', 'relay', won)
  const known = [...ends('host', 'host'), ...ends('host', 'relay')]

  // The transport's choice outweighs the later relayed pair. Without a transport, pair 3 comes
  // last but is not nominated, so pair 2 decides. The unknown end is r-host, which the direct pair
  // names and no report describes.
  test.each([
    [
      'the transport names it',
      [{ id: 't', type: 'transport', selectedCandidatePairId: '1' }, direct, relayed, ...known],
      'direct',
    ],
    [
      'the last chosen pair tells',
      [direct, relayed, pair('3', 'host', 'host', { state: 'succeeded' }), ...known],
      'relay',
    ],
    ['an end is unknown', [direct, ...ends('host', 'prflx')], 'unknown'],
    ['nothing is chosen yet', known, 'unknown'],
  ])('%s', (_, reports, route) => expect(selectedRoute(statsOf(...reports))).toBe(route))
})

describe('pictures a second', () => {
  const video = (timestamp: number, framesDecoded: number, more: object = {}) =>
    ({ id: 'v', type: 'inbound-rtp', kind: 'video', timestamp, framesDecoded, ...more }) as const

  // A stated rate wins over counting: 29.96 becomes 30, although 500 pictures in 2 s would be 250.
  // Otherwise 118 pictures in 2000 ms make 59.
  test.each([
    ['are taken as stated', [video(0, 0), video(2000, 500, { framesPerSecond: 29.96 })], 30],
    ['are counted otherwise', [video(0, 0), video(2000, 118)], 59],
    ['are unknown after a new start', [video(0, 100), video(2000, 50)], undefined],
    ['are unknown for another stream', [video(0, 0), video(2000, 50, { id: 'w' })], undefined],
    ['are unknown after a long gap', [video(0, 0), video(10_001, 50)], undefined],
    ['are unknown when impossibly many', [video(0, 0), video(1000, 241)], undefined],
    ['are unknown without a video', [video(0, 0), video(2000, 50, { kind: 'audio' })], undefined],
  ])('%s', (_, samples, rate) => {
    const meter = new ReceivedFrameRateMeter()
    // The first sample only gives the meter something to compare with, so the last answer is the
    // one that counts.
    expect(samples.map((sample) => meter.sample(statsOf(sample))).at(-1)).toBe(rate)
  })
})
