import { type Clock, systemClock } from '#platform/clock.ts'
import { remoteDesktopLimits } from './remoteDesktopLimits.ts'

/** How long the way over a relay has to stand before it is taken for all that will be found. */
const settleTimeMs = 400

const candidateLine =
  /^a=candidate:\S+ (?<component>\d+) (?<transport>udp|tcp) \d+ \S+ (?<port>\d+) typ (?<type>host|srflx|prflx|relay)(?: .*)?$/gim
const waitsForCalls = / tcptype (?:passive|so)\b/i

/** Kinds of the addresses under which the phone can be reached. */
function usableCandidates(sdp: string): string[] {
  return [...sdp.matchAll(candidateLine)].flatMap(([line, component, transport, port, type]) => {
    const reachable = transport!.toLowerCase() === 'udp' || waitsForCalls.test(line)
    return component === '1' && Number(port) > 0 && reachable ? type!.toLowerCase() : []
  })
}

/** The head of the description, then one text for each of its media. */
const sectionsOf = (sdp: string) => sdp.split(/^(?=m=)/m)

const isActive = (section: string) => /^m=\S+ 0*[1-9]/.test(section) && /^a=ice-ufrag:/m.test(section)

/** The description as the computer needs it: with all addresses, and saying that no more will come. */
export function describeLocalOffer(description: RTCSessionDescriptionInit | null): {
  type: RTCSdpType
  sdp: string
} {
  const { type, sdp } = description ?? {}
  if (!sdp || (type !== 'offer' && type !== 'answer')) throw new Error('未生成 WebRTC 连接描述。')
  if (!usableCandidates(sdp).length) {
    throw new Error('ICE 未收集到可用网络候选，请检查本机网络、VPN 或中转配置。')
  }
  const sections = sectionsOf(sdp).map((section) =>
    isActive(section) && !/^a=end-of-candidates/m.test(section)
      ? `${section.trimEnd()}\r\na=end-of-candidates\r\n`
      : section,
  )
  return { type, sdp: sections.join('') }
}

/** Whether everything that is to be sent could take the way over a relay. */
export function hasRelayCoverage(sdp: string): boolean {
  const active = sectionsOf(sdp)
    .filter(isActive)
    .map((section) => ({
      mid: /^a=mid:(\S+)/m.exec(section)?.[1],
      relayed: usableCandidates(section).includes('relay'),
    }))
  const groups = [...sdp.matchAll(/^a=group:BUNDLE (.*)$/gm)].map(([, mids]) => mids!.trim().split(/\s+/))
  const sharesRelay = (mid: string) =>
    groups.some(
      (mids) => mids.includes(mid) && active.some((other) => other.relayed && mids.includes(other.mid ?? '')),
    )
  return (
    active.length > 0 &&
    active.every(({ mid, relayed }) => relayed || (mid !== undefined && sharesRelay(mid)))
  )
}

const isOver = (peer: RTCPeerConnection) =>
  peer.signalingState === 'closed' || peer.connectionState === 'closed' || peer.connectionState === 'failed'

const changes = ['icecandidate', 'icegatheringstatechange', 'signalingstatechange', 'connectionstatechange']

/** The phone's description once enough addresses are in it. */
async function waitForIceGathering(
  peer: RTCPeerConnection,
  deadlineMs: number,
  settleMs = settleTimeMs,
  clock: Clock = systemClock,
) {
  const isCovered = () => hasRelayCoverage(peer.localDescription?.sdp ?? '')
  const endings: (() => void)[] = []
  await new Promise<void>((done) => {
    let settling = false
    const look = () => {
      if (peer.iceGatheringState === 'complete' || isOver(peer)) return done()
      if (settling || !isCovered()) return
      settling = true
      endings.push(clock.after(settleMs, () => isCovered() && done()))
    }
    for (const change of changes) {
      peer.addEventListener(change, look)
      endings.push(() => peer.removeEventListener(change, look))
    }
    endings.push(clock.after(deadlineMs, done))
    look()
  })
  for (const end of endings) end()
  if (isOver(peer)) throw new Error('连接已断开。')
  return describeLocalOffer(peer.localDescription)
}

export const gatherLocalOffer = (
  peer: RTCPeerConnection,
  deadlineMs: number = remoteDesktopLimits.iceTimeoutMs,
  clock?: Clock,
) => waitForIceGathering(peer, deadlineMs, settleTimeMs, clock)
