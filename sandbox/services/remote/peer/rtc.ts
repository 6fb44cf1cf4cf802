import { execFile } from 'node:child_process'

/**
 * Connections with pictures, sound and data, as browsers have them. The library is fetched when the first one is
 * made; whoever starts the sandbox without looking at a screen does not pay for it. A process that has sent a picture
 * has to end with `process.exit()`, or it crashes while it takes its leave.
 */
export const loadRtc = async () => (await import('@roamhq/wrtc')).default

export type Rtc = Awaited<ReturnType<typeof loadRtc>>

/**
 * Puts the library's threads in line with all others. Where root runs this on Linux, they come before everything else
 * on the machine, and its encoders wait for each other without a pause: with few processors nothing else would go on.
 */
export const takeTurns = () =>
  new Promise<void>((resolve) => {
    execFile('chrt', ['--all-tasks', '--other', '--pid', '0', String(process.pid)], () => resolve())
  })
