/*
 * Lets phones look at a sandbox computer over a real WebRTC connection and checks what they see,
 * what the computer carries out and which faults it notes. `look` opens a session by command,
 * negotiates the connection and hands back the means to act: `type` and `say` go over the data
 * channel, `ask` over commands, `order` and `screen` straight to the sandbox. One sandbox serves
 * all tests, while each test connects its own phone. Effects that travel over the connection
 * arrive some time later, so they are polled for.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { type Sandbox, startSandbox } from '../../../server.ts'
import { TestPhone } from '../../../testPhone.ts'
import { loadRtc, type Rtc } from '../peer/rtc.ts'

let sandbox: Sandbox
let rtc: Rtc
beforeAll(async () => {
  sandbox = await startSandbox()
  rtc = await loadRtc()
})
afterAll(() => sandbox.close())

/**
 * `ask` casts each result to this without a check: `open` is read for the id, `exchange` for the
 * answer.
 */
interface Reply {
  sessionId: string
  answer: RTCSessionDescriptionInit
}

interface Screen {
  text: string
  held: (string | number)[]
  shortcut: string
  sessions: { isConnected: boolean; frameRate: number; sound: string }[]
}

/** A phone that looks at its computer as the app does. */
async function look() {
  const phone = await TestPhone.connect(sandbox)
  const ask = async (method: string, params: object = {}) =>
    (await phone.command(`remote.desktop.${method}`, { ...params })).result as Reply
  // The session comes first, because the exchange names it by its id.
  const { sessionId } = await ask('open', { requestId: randomUUID() })

  const connection = new rtc.RTCPeerConnection()
  const heard: Record<string, unknown>[] = []
  const sizes: string[] = []
  // An answer can only take up media that the offer lists, so both kinds have to be here before
  // the offer is created.
  connection.addTransceiver('video', { direction: 'recvonly' })
  connection.addTransceiver('audio', { direction: 'recvonly' })
  // Set before the remote description, which is what makes the tracks appear. Each picture adds
  // one entry to `sizes`, so its length also counts pictures.
  connection.ontrack = ({ track }) => {
    if (track.kind !== 'video') return
    const sink = new rtc.nonstandard.RTCVideoSink(track)
    sink.onframe = ({ frame }: { frame: { width: number; height: number } }) =>
      sizes.push(`${frame.width} x ${frame.height}`)
  }
  // Created before the offer too, so that the offer has a section for data. The order matters, as
  // inputs are numbered and one out of turn is a fault.
  const channel = connection.createDataChannel('tovra-remote-control', { ordered: true })
  channel.onmessage = ({ data }) => heard.push(JSON.parse(data))
  await connection.setLocalDescription(await connection.createOffer())
  // The offer goes out once, with no candidates sent after it, so gathering has to be over before
  // the description is read.
  await expect.poll(() => connection.iceGatheringState).toBe('complete')
  // `$&` puts back the matched line, and the added one tells the other end that no more candidates
  // will follow.
  const sdp = connection.localDescription!.sdp.replace(/^a=ice-pwd:.*\r\n/gm, '$&a=end-of-candidates\r\n')
  const { answer } = await ask('exchange', { sessionId, offer: { type: 'offer', sdp } })
  await connection.setRemoteDescription(answer)
  // A channel that is still connecting throws when something is sent.
  await expect.poll(() => channel.readyState).toBe('open')

  const whose = { account: phone.account, device: 'pc-studio' }
  // Raised before each sending, so the first input has number 1; the count goes on across calls of
  // `type`.
  let seq = 0
  return {
    ask: (method: string, params: object = {}) => ask(method, { sessionId, ...params }),
    close() {
      connection.close()
      phone.close()
    },
    connection,
    heard,
    sizes,
    account: phone.account,
    order: (action: string, fields: object = {}) => sandbox.control({ action, ...whose, ...fields }),
    screen: () => sandbox.control({ action: 'remoteScreen', ...whose }) as Screen,
    say: (message: object) => channel.send(JSON.stringify(message)),
    type: (...inputs: object[]) => {
      for (const input of inputs) channel.send(JSON.stringify({ type: 'input', seq: ++seq, input }))
    },
  }
}

const key = (code: string, down = true) => ({ type: 'key', code, down })
const tap = (code: string) => [key(code), key(code, false)]

describe('a computer seen from afar', () => {
  test('shows its picture and takes what is typed', async () => {
    const phone = await look()
    // The display measures 1920 x 1200 and the longer side is limited to 1280, so both sides
    // shrink to two thirds.
    await expect.poll(() => phone.sizes).toContain('1280 x 800')
    phone.type({ type: 'text', text: '你好 hello' }, ...tap('Backspace'), ...tap('Backspace'))
    phone.type(key('ControlLeft'), key('KeyC'), key('KeyC', false))
    const heard = () => {
      // The first answers may come before the first inputs are carried out.
      phone.say({ type: 'ping', sentAt: 5 })
      return phone.heard
    }
    // The text is input 1, the two taps are 2 to 5 and the three keys 6 to 8. Two backspaces turn
    // `hello` into `hel`, and `ControlLeft` stays held because nothing lets it go.
    await expect.poll(heard).toContainEqual({ type: 'pong', sentAt: 5, appliedInputSeq: 8 })
    expect(phone.screen()).toMatchObject({
      text: '你好 hel',
      held: ['ControlLeft'],
      shortcut: 'ControlLeft + KeyC',
    })
    phone.type({ type: 'release' })
    await expect.poll(() => phone.screen().held).toEqual([])

    expect(await phone.ask('close')).toEqual({ ok: true })
    expect(await phone.ask('close')).toMatchObject({ ok: false, code: 'SESSION_CLOSED' })
    expect(phone.screen().sessions).toEqual([])
    expect(sandbox.faults(phone.account)).toEqual([])
    phone.close()
  })

  test('changes what it sends, also when its answer stays away', async () => {
    const phone = await look()
    expect(await phone.ask('set-quality', { quality: 'standard' })).toMatchObject({
      ok: true,
      quality: 'standard',
      capture: { width: 960, height: 600, frameRate: 30 },
    })
    // With `standard` the longer side may have 960 points, half of 1920, and 1200 becomes 600.
    await expect.poll(() => phone.sizes.at(-1)).toBe('960 x 600')
    phone.order('remoteDesktop', { nextChange: 'refused' })
    expect(await phone.ask('set-frame-rate', { frameRate: 60 })).toMatchObject({ ok: false })
    phone.order('remoteDesktop', { nextChange: 'unanswered' })
    // No answer comes, so nothing waits for it. The picture proves the change: at the same quality
    // 1080 x 1920 is halved to 540 x 960.
    void phone.ask('select-display', { displayId: 'upright' })
    await expect.poll(() => phone.sizes.at(-1)).toBe('540 x 960')
    phone.close()
  })

  test('sends sound when it is asked for', async () => {
    const phone = await look()
    await expect.poll(() => phone.heard).toContainEqual({ type: 'system-audio', state: 'muted' })
    phone.say({ type: 'system-audio', enabled: true })
    // Looks at the latest message only, since `muted` was heard before.
    await expect.poll(() => phone.heard.at(-1)).toEqual({ type: 'system-audio', state: 'playing' })
    phone.close()
  })

  test('goes silent and comes back, and holds nothing once it is alone', async () => {
    const phone = await look()
    phone.type(key('ShiftLeft'))
    await expect.poll(() => phone.screen().held).toEqual(['ShiftLeft'])
    phone.order('remoteConnection', { event: 'halt' })
    // The halted way drops the packets, but the channel is reliable and sends them again, so the
    // text arrives after `resume`.
    phone.type({ type: 'text', text: 'late' })
    const seen = phone.sizes.length
    await new Promise((resolve) => setTimeout(resolve, 1000))
    expect(phone.screen().text).toBe('')
    // Even the lowest frame rate, 30, would bring about 30 pictures in this second; a few may
    // still have been under way.
    expect(phone.sizes.length - seen).toBeLessThan(10)
    phone.order('remoteConnection', { event: 'resume' })
    await expect.poll(() => phone.screen().text).toBe('late')
    phone.order('remoteConnection', { event: 'drop' })
    // Read at once and without polling: the session has to be gone and its keys let go when the
    // order returns.
    expect(phone.screen()).toMatchObject({ held: [], sessions: [] })
    phone.close()
  })

  test.each([
    [
      'an input out of turn',
      { type: 'input', seq: 7, input: { type: 'release' } },
      'input 2 comes next, not 7',
    ],
    ['an unknown key', { type: 'input', seq: 2, input: key('F13') }, 'no key of this computer'],
    [
      'a place beside the display',
      { type: 'input', seq: 2, input: { type: 'pointer', phase: 'move', x: 2, y: 0 } },
      'between 0 and 1',
    ],
    ['anything else', { type: 'news' }, 'message.type must be one of'],
  ])('notes %s as a fault', async (_, message, fault) => {
    const phone = await look()
    // Takes number 1, so the cases with number 2 are in turn and fail for their content alone. The
    // list must then hold exactly one fault.
    phone.type({ type: 'release' })
    phone.say(message)
    await expect
      .poll(() => sandbox.faults(phone.account))
      .toMatchObject([{ what: expect.stringContaining(fault) }])
    phone.close()
  })
})

test.each([
  ['that is over already', { offerMs: 0 }, { ok: true }, { ok: false, code: 'SESSION_EXPIRED' }],
  [
    'to nobody',
    { refusal: '现在不行' },
    { ok: false, message: '现在不行' },
    { ok: false, code: 'SESSION_CLOSED' },
  ],
])('a computer makes an offer %s', async (_, fields, opened, exchanged) => {
  const phone = await TestPhone.connect(sandbox)
  sandbox.control({ action: 'remoteDesktop', account: phone.account, device: 'pc-studio', ...fields })
  const open = (await phone.command('remote.desktop.open', { requestId: randomUUID() })).result
  expect(open).toMatchObject(opened)
  const offer = { type: 'offer', sdp: 'v=0' }
  // A refused phone gets no session id, so it asks with one that belongs to no session.
  const { sessionId = 'none' } = open as { sessionId?: string }
  expect((await phone.command('remote.desktop.exchange', { sessionId, offer })).result).toMatchObject(
    exchanged,
  )
  phone.close()
})
