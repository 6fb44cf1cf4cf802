/*
 * Acts out a job on a phone as a fixed sequence: open the app, tap through three places, look at
 * the screen, save. The text of the request changes only one thing, whether the second step breaks
 * off. Every tool result carries its steps in the same shape, built by small helpers, so successes
 * and failures can be shown alike.
 */
import { picture } from '../../computer/picture.ts'
import type { Turn } from '../turn.ts'

const shop = 'com.example.takeaway'
const shopName = '外卖后台'

const steps = (...rows: Record<string, unknown>[]) => ({
  kind: 'phone-steps' as const,
  steps: rows,
  skipped: 0,
})

/** Does on a phone what was asked for; "失败" or "fail" lets it break off halfway. */
export async function operatePhone(turn: Turn, text: string) {
  // The English word has to begin with "fail", so "failed" and "failure" count too.
  const breaksOff = /失败|\bfail/i.test(text)
  await turn.use({
    name: 'phone_act',
    input: { action: 'open_app', app: shopName },
    result: {
      content: `opened ${shop}`,
      details: steps({
        action: 'open_app',
        status: 'ok',
        change: 'changed',
        app: { packageName: shop, appLabel: shopName },
      }),
    },
  })
  const places = ['门店设置', '营业时间', '周六'].map((target) => ({ action: 'tap', text: target }))
  await turn.use({
    name: 'phone_act',
    input: { steps: places },
    takesMs: 2000,
    result: breaksOff ? brokenOff : { content: 'tapped 3 places', details: steps(...tapped(3)) },
  })
  // Nothing after the broken step may run: the screenshot and the tap on 保存 would show a change
  // that was never reached.
  if (breaksOff) {
    await turn.say(
      turn.text('手机中途没有回应，后面一步没做。', 'The phone stopped answering; one step was left.'),
    )
    return
  }
  const image = {
    type: 'image' as const,
    mediaType: 'image/png',
    dataBase64: picture(180, 300).toString('base64'),
  }
  await turn.use({
    name: 'phone_screen',
    input: { mode: 'both' },
    result: {
      content: '周六 8:00 - 22:00\n[保存]',
      images: [image],
      details: steps({ action: 'screenshot', status: 'ok', app: { packageName: shop } }),
    },
  })
  await turn.use({
    name: 'phone_act',
    input: { action: 'tap', text: '保存' },
    takesMs: 2500,
    result: { content: 'tapped', details: steps({ action: 'tap', status: 'ok', change: 'changed' }) },
  })
  await turn.say(turn.text('改好了，周六营业到 22 点。', 'Done. Saturday closes at 22:00.'))
}

/**
 * Rows for the first taps of a sequence, numbered from 1. tapped(3) gives three rows; tapped(3, 1)
 * gives only the first, marked as 1 of 3.
 */
const tapped = (total: number, done = total) =>
  Array.from({ length: done }, (_, i) => ({
    action: 'tap',
    status: 'ok',
    change: 'changed',
    index: i + 1,
    total,
  }))

/**
 * The numbers have to add up to the three places: one tap done, the second failed, one skipped.
 */
const brokenOff = {
  content: 'the phone does not answer (RELAY_TIMEOUT)',
  isError: true,
  details: {
    kind: 'phone-steps' as const,
    steps: [...tapped(3, 1), { action: 'tap', status: 'failed', code: 'RELAY_TIMEOUT', index: 2, total: 3 }],
    skipped: 1,
  },
}
