/*
 * Plays a whole video call in a child process and checks that the process then ends normally. The
 * script joins two connections in one process, passes offer, answer and candidates across by hand,
 * and feeds the same frame every 30 ms until the receiving end has had one. It needs a process of
 * its own because what is tested is how a process exits.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { expect, test } from 'vitest'

/** One end shows the other a picture, and nothing else is left to do. */
const script = `
  import { loadRtc } from './sandbox/services/remote/peer/rtc.ts'
  const { nonstandard, RTCPeerConnection } = await loadRtc()
  const [one, other] = [new RTCPeerConnection(), new RTCPeerConnection()]
  one.onicecandidate = ({ candidate }) => candidate && other.addIceCandidate(candidate)
  other.onicecandidate = ({ candidate }) => candidate && one.addIceCandidate(candidate)
  const source = new nonstandard.RTCVideoSource()
  const track = source.createTrack()
  one.addTrack(track)
  const seen = new Promise((resolve) => {
    other.ontrack = ({ track }) => {
      const sink = new nonstandard.RTCVideoSink(track)
      sink.onframe = () => resolve(sink.stop())
    }
  })
  await one.setLocalDescription(await one.createOffer())
  await other.setRemoteDescription(one.localDescription)
  await other.setLocalDescription(await other.createAnswer())
  await one.setRemoteDescription(other.localDescription)
  const frame = { width: 64, height: 64, data: new Uint8Array(64 * 64 * 1.5) }
  const timer = setInterval(() => source.onFrame(frame), 30)
  await seen
  clearInterval(timer)
  track.stop()
  one.close()
  other.close()
  console.log('seen')
`

test('a process that has sent a picture ends in peace', async () => {
  const args = ['--import', 'tsx', '--input-type=module', '--eval', script]
  // execFile rejects on a non-zero exit code or a signal, so a crash after 'seen' was printed
  // still fails.
  await expect(promisify(execFile)(process.execPath, args)).resolves.toMatchObject({ stdout: 'seen\n' })
})
