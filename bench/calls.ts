/*
 * Measures a voice call three ways: the delay of an answer's first sound, the silence inside a
 * long answer, and the memory that many minutes leave behind. The call is started through the app,
 * then the sandbox is ordered to speak while a script in the page listens at the audio output.
 * Delay and silence are taken with the slowed processor, memory afterwards at full speed.
 */
import { encodeSound, soundOf } from '../sandbox/services/calls/sound.ts'
import { median } from './measure/median.ts'
import { openPhone } from './measure/openPhone.ts'
import { report } from './measure/report.ts'

/** A call on a phone whose processor is four times as slow as this one. */

/** So long the first sound waits for those that follow it. */
const bufferMs = 150
const pieceMs = 100

const { close, devTools, page, sandbox, signIn, slow } = await openPhone('calls/ear.js')
const order = (action: string, fields: object = {}) =>
  sandbox.control({ action, account: sandbox.demo.username, ...fields })
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
/**
 * At 24 samples a millisecond, 100 ms are 2400 samples. The piece is encoded once and sent again
 * and again, so thousands of sounds cost this side little.
 */
const piece = { t: 'audio', fmt: 's16', d: encodeSound(soundOf('啊', 200).subarray(0, 24 * pieceMs), 's16') }
const sounds = (count: number) => {
  for (let at = 0; at < count; at++) order('callSends', { message: piece })
}

try {
  order('callService', { greeting: '', playsAlong: false })
  await signIn()
  await page.getByRole('navigation').getByRole('button', { name: '助理' }).click()
  await page.locator('.agent-chat-dock').getByRole('button', { name: '更多', exact: true }).click()
  await page.getByRole('menuitem', { name: '打电话' }).click()
  await button('拨打语音').click()
  await button('同意').click()
  await page.getByText('在听…').waitFor()
  await slow()
  await page.waitForTimeout(2000)

  const delays: number[] = []
  for (let time = 0; time < 9; time++) {
    // The page must already listen when the answer is ordered, so the promise is kept here and
    // awaited only after the order.
    const heard = page.evaluate<number>('nextSound()')
    await page.waitForTimeout(300)
    // Gives ms since 1970, the same scale as nextSound, because the two processes start their own
    // clocks at different moments.
    const sentAt = performance.timeOrigin + performance.now()
    order('callSpeaks', { text: '啊' })
    // A sound heard 230 ms after the order counts as 80, since 150 of them are the intended
    // buffer.
    delays.push((await heard) - sentAt - bufferMs)
    // The ear keeps the last 32,768 samples, about 0.7 s at 48 kHz. The old syllable must have
    // left them, or the next round would find it again.
    await page.waitForTimeout(2000)
  }
  report('from the first sound of an answer to the loudspeaker, beyond the buffer, ms', median(delays), 120)

  await button('最小化').click()
  await page.getByRole('textbox').fill('长文')
  await page.keyboard.press('Enter')
  // The stop button shows that the long reply is under way, so the speech below has to compete
  // with it.
  await button('停止').waitFor()
  order('callSpeaks', { text: '这一段话从头到尾没有停顿'.repeat(9) })
  const gaps = await page.evaluate<number>('gapsWithin(18000)')
  report('silence within what the assistant says while a long reply comes in, ms', gaps, 0)

  await slow(false)
  // The first five minutes fill whatever is filled once. Only the growth over the 25 minutes after
  // them is reported.
  const first = await memoryAfter(5)
  const last = await memoryAfter(25)
  report('memory that grows from the 5th to the 30th minute, MB', last.heap - first.heap, 2)
  report('parts of the audio graph that 15000 sounds leave behind', last.audio - first.audio, 200)
} finally {
  await close()
}

/** So many minutes of talk, without the time that it takes: each sound is dropped for the next. */
async function memoryAfter(minutes: number) {
  // A round stands for ten seconds and sends 100 pieces, so 25 minutes make 150 rounds and 15,000
  // sounds.
  for (let time = 0; time < minutes * 6; time++) {
    // The minutes are part of the id, so the second call doesn't repeat the turns of the first.
    const turnId = `${minutes}-${time}`
    const text = `第 ${turnId} 句话，说的是这一周做过的事情。`
    order('callSends', { message: { t: 'asr', text, final: true, turnId } })
    order('callSends', { message: { t: 'said', text, turnId: `${turnId}-answer` } })
    sounds((10 * 1000) / pieceMs)
    order('callSends', { message: { t: 'barge' } })
    await page.waitForTimeout(50)
  }
  await page.waitForTimeout(3000)
  await devTools.send('HeapProfiler.enable')
  // Without this the heap would also count objects that nothing holds any more.
  await devTools.send('HeapProfiler.collectGarbage')
  await devTools.send('Performance.enable')
  const { metrics } = await devTools.send('Performance.getMetrics')
  // A metric that the browser doesn't report becomes NaN, as a zero would pass for a good result.
  const metric = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? Number.NaN
  return { heap: metric('JSHeapUsedSize') / 1024 ** 2, audio: metric('AudioHandlers') }
}
