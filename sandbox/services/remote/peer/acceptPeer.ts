import { Detour } from './Detour.ts'
import { loadRtc, takeTurns } from './rtc.ts'

/** The computer's end of a connection with a phone. */
export interface Peer {
  connection: RTCPeerConnection
  /** The way on which all of it travels. */
  detour: Detour
  /** The description that the other end waits for. */
  answer: { type: 'answer'; sdp: string }
  close(): void
}

const candidate = /^a=candidate:.*\r\n/gm
/** An address of this machine that the other end can call. */
const ownAddress = /^a=candidate:\S+ 1 udp \d+ (\d+\.\d+\.\d+\.\d+) (\d+) typ host.*\r\n/im

/** The encoder would begin with a blurred picture and take half a minute to find out how fast the way is. */
const withoutBlur = (sdp: string) =>
  sdp.replace(
    /^a=rtpmap:(\d+) VP8\/90000\r\n/gm,
    '$&a=fmtp:$1 x-google-start-bitrate=6000;x-google-min-bitrate=2000\r\n',
  )

/**
 * Takes up the connection that a phone offers. `prepare` adds tracks and listens for data channels before the answer
 * is written. What a new channel brings in its first 100 ms may come out of turn.
 */
export async function acceptPeer(
  offer: string,
  prepare: (connection: RTCPeerConnection) => void,
): Promise<Peer> {
  const { RTCPeerConnection } = await loadRtc()
  const connection = new RTCPeerConnection({ bundlePolicy: 'max-bundle' })
  // Whoever knows none of the phone's addresses waits to be called, which is what the detour needs.
  await connection.setRemoteDescription({ type: 'offer', sdp: withoutBlur(offer.replace(candidate, '')) })
  prepare(connection)
  await connection.setLocalDescription(await connection.createAnswer())
  await gathered(connection)
  await takeTurns()
  const { sdp } = connection.localDescription!
  const [line, address = '', port] = ownAddress.exec(sdp) ?? []
  if (!line) throw new Error('this machine has no address to be called at')
  const detour = await Detour.to({ address, port: Number(port) })
  const called = line.replace(` ${address} ${port} `, ` ${address} ${detour.port} `)
  return {
    connection,
    detour,
    answer: { type: 'answer', sdp: replaceCandidates(sdp, called) },
    close() {
      connection.close()
      detour.close()
    },
  }
}

/** All media share one way; its address stands with the first. */
function replaceCandidates(sdp: string, line: string) {
  let isPlaced = false
  return sdp.replace(candidate, () => {
    if (isPlaced) return ''
    isPlaced = true
    return line
  })
}

const gathered = (connection: RTCPeerConnection) =>
  new Promise<void>((resolve) => {
    const look = () => connection.iceGatheringState === 'complete' && resolve()
    connection.addEventListener('icegatheringstatechange', look)
    look()
  })
