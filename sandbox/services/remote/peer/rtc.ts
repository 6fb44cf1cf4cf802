import { execFile } from 'node:child_process'

async function load() {
  const { default: rtc } = await import('@roamhq/wrtc')
  // A process that has sent a picture and ends by itself would crash while it takes its leave.
  process.once('beforeExit', () => process.exit())
  return rtc
}

let loaded: ReturnType<typeof load> | undefined

/**
 * Connections with pictures, sound and data, as browsers have them. The library is fetched when the first one is
 * made; whoever starts the sandbox without looking at a screen does not pay for it.
 */
export const loadRtc = () => {
  loaded ??= load()
  return loaded
}

export type Rtc = Awaited<ReturnType<typeof loadRtc>>

/**
 * Puts the library's threads in line with all others. Where root runs this on Linux, they come before everything else
 * on the machine, and its encoders wait for each other without a pause: with few processors nothing else would go on.
 */
export const takeTurns = () =>
  new Promise<void>((resolve) => {
    execFile('chrt', ['--all-tasks', '--other', '--pid', '0', String(process.pid)], () => resolve())
  })
