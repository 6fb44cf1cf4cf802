/*
 * Holds the readers of what the computer sends, and the checks of what the phone may send, to
 * tables of good and bad values. Valid bases are spread and changed in one place, so that a
 * refusal has a single cause. Most readers answer a bad value with undefined, while the check of a
 * reply throws. Many cases come in pairs on both sides of a limit, so a changed limit shows up
 * here.
 */
import { describe, expect, test } from 'vitest'
import { readRemoteControlNotice } from './controlChannel.ts'
import { isRelayNodeRef, normalizeIceUrl, validateIceOffer } from './iceOffer.ts'
import {
  checkRemoteDesktopReply,
  readChangedRemoteDesktop,
  readOpenedRemoteDesktop,
  readRemoteDesktopStatus,
} from './remoteDesktop.ts'
import { isAllowedKeyCode, isValidRemoteInput, splitRemoteText } from './remoteInput.ts'

describe('addresses of ICE servers', () => {
  // Everything becomes lower case, and the port passes through a number, which turns 03478 into
  // 3478.
  test.each([
    ['TURN:Relay.Example.ORG:03478?transport=TCP', 'turn:relay.example.org:3478?transport=tcp'],
    ['stun:192.168.1.20', 'stun:192.168.1.20'],
    ['turns:[2001:DB8::1]:5349', 'turns:[2001:db8::1]:5349'],
  ])('%s is written plainly', (url, plain) => expect(normalizeIceUrl(url)).toBe(plain))

  // STUN takes no transport, and turns does not go with UDP. A host of digits and dots needs four
  // parts up to 255 without leading zeros. A label ends at 63 characters, so 64 are too many, and
  // a final dot leaves an empty label. [1:2] fits the pattern and fails only when parsed as a URL.
  // The long name makes 268 characters and already fails the limit of 256 for the whole text.
  test.each([
    'stun:relay.example.org?transport=udp',
    'turns:relay.example.org?transport=udp',
    'turn:relay.example.org?transport=tcp&x=1',
    'turn:192.168.1.256',
    'turn:192.168.1',
    'turn:192.168.01.2',
    'turn:relay..example.org',
    'turn:relay.example.org.',
    'turn:-relay.example.org',
    `turn:${'a'.repeat(64)}.org`,
    'turn:relay.example.org:0',
    'turn:relay.example.org:70000',
    'turn:[::g]',
    'turn:[1:2]',
    'http://relay.example.org',
    `turn:${'a.'.repeat(130)}org`,
    7,
  ])('%s is refused', (url) => expect(normalizeIceUrl(url)).toBeUndefined())
})

// A web address has to equal its own origin. Parsing drops the default port 443, and an origin has
// no closing slash, path or user, so those spellings differ from it.
test.each([
  ['cn-east_1:a', true],
  ['https://relay.example.org:8443', true],
  ['https://relay.example.org:443', false],
  ['https://relay.example.org/', false],
  ['https://relay.example.org/path', false],
  ['https://me@relay.example.org', false],
  ['wss://relay.example.org', false],
  ['', false],
])('a relay called "%s"', (name, known) => expect(isRelayNodeRef(name)).toBe(known))

/**
 * The upper-case scheme shows whether a server was really rewritten.
 */
const stun = { urls: 'STUN:relay.example.org' }
const turn = { urls: ['turn:relay.example.org:3478'], username: 'one', credential: 'secret' }
const offer = { relayNode: 'cn', relayAvailable: true, iceServers: [stun, turn] }
/**
 * This contradicts itself on purpose, for the servers still include the TURN one. Cases that build
 * on it bring their own servers, except the one about the hidden relay.
 */
const direct = { ...offer, relayAvailable: false }

describe('the way to the computer', () => {
  // The unknown field is dropped, a single address stays a text and a list stays a list.
  test('comes with servers written plainly, each in the form it had', () =>
    expect(validateIceOffer({ ...offer, more: 1 })).toEqual({
      ...offer,
      iceServers: [{ urls: 'stun:relay.example.org' }, turn],
    }))

  // The 17 addresses are 1 + 4 × 4 in five servers, so neither the limit of eight servers nor that
  // of four addresses each is touched, only the total of 16. An expiry in the past is ignored,
  // because the two clocks may differ.
  test.each([
    ['is over by the phone’s clock', { ...offer, expiresAt: 1 }, true],
    ['has no servers', { ...direct, iceServers: [] }, true],
    ['has eight servers', { ...direct, iceServers: Array(8).fill(stun) }, true],
    ['has nine servers', { ...direct, iceServers: Array(9).fill(stun) }, false],
    [
      'has 17 addresses',
      { ...offer, iceServers: [stun, ...Array(4).fill({ ...turn, urls: Array(4).fill(turn.urls[0]) })] },
      false,
    ],
    [
      'has five addresses for one server',
      { ...offer, iceServers: [{ ...turn, urls: Array(5).fill(turn.urls[0]) }] },
      false,
    ],
    ['has a server without an address', { ...direct, iceServers: [{ urls: [] }] }, false],
    ['mixes both kinds', { ...offer, iceServers: [{ ...turn, urls: [stun.urls, ...turn.urls] }] }, false],
    ['claims a relay that it lacks', { ...offer, iceServers: [stun] }, false],
    ['hides the relay that it has', direct, false],
    ['has a relay without a password', { ...offer, iceServers: [{ ...turn, credential: '' }] }, false],
    ['has a password with a line break', { ...offer, iceServers: [{ ...turn, credential: 'a\nb' }] }, false],
    ['has a password where none belongs', { ...direct, iceServers: [{ ...stun, username: 'one' }] }, false],
  ])('that %s', (_, reply, usable) => expect(validateIceOffer(reply) !== undefined).toBe(usable))
})

describe('inputs', () => {
  const move = { type: 'pointer', phase: 'move', x: 1, y: 0 }
  const text = (length: number) => ({ type: 'text', text: 'a'.repeat(length) })
  // Positions end at 1, wheel steps at 4000 either way and texts at 4096. A field that does not
  // belong refuses the input even when its value is undefined, as the release with a button shows.
  test.each([
    [move, true],
    [{ ...move, button: 2 }, true],
    [{ ...move, button: 3 }, false],
    [{ ...move, x: 1.0001 }, false],
    [{ ...move, y: Number.NaN }, false],
    [{ ...move, more: 1 }, false],
    [{ type: 'wheel', dx: 0, dy: -4000 }, true],
    [{ type: 'wheel', dx: 0, dy: -4001 }, false],
    [{ type: 'key', code: 'KeyA', down: true }, true],
    [{ type: 'key', code: 'keya', down: true }, false],
    [{ type: 'key', code: 'KeyA' }, false],
    [text(4096), true],
    [text(4097), false],
    [text(0), false],
    [{ type: 'text', text: 'a\0' }, false],
    [{ type: 'release' }, true],
    [{ type: 'release', button: undefined }, false],
    ['release', false],
  ])('%j', (input, valid) => expect(isValidRemoteInput(input)).toBe(valid))

  // The groups add up to 26 letters, 20 digits, 12 function keys and 41 others.
  test('99 keys can be pressed', () => {
    const letters = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => `Key${letter}`)
    const digits = [...'0123456789'].flatMap((digit) => [`Digit${digit}`, `Numpad${digit}`])
    const functions = Array.from({ length: 12 }, (_, index) => `F${index + 1}`)
    const others =
      'ArrowUp ArrowDown ArrowLeft ArrowRight ShiftLeft ShiftRight ControlLeft ControlRight AltLeft AltRight MetaLeft MetaRight Enter NumpadEnter Escape Tab Space Backspace Delete Insert Home End PageUp PageDown CapsLock Minus Equal BracketLeft BracketRight Backslash Semicolon Quote Backquote Comma Period Slash NumpadAdd NumpadSubtract NumpadMultiply NumpadDivide NumpadDecimal'
    const codes = [...letters, ...digits, ...functions, ...others.split(' ')]
    // Counting first makes sure that a name lost from this list does not go unnoticed.
    expect(codes).toHaveLength(99)
    expect(codes.filter((code) => !isAllowedKeyCode(code))).toEqual([])
    // Each is close to a known code or contains one, so the whole name has to match. The last is a
    // property that plain objects inherit, which a careless lookup would take for a key.
    const unknown = ['F0', 'F13', 'Numpad', 'Shift', 'KeyÄ', 'AEnter', 'Enter\n', 'NumpadTab', 'constructor']
    expect(unknown.filter(isAllowedKeyCode)).toEqual([])
  })

  test('a long text goes in pieces that tear no character apart', () => {
    // The emoji takes two UTF-16 units. After 4095 letters its first half would still fit into the
    // 4096, so the piece has to end one short and the emoji moves on whole.
    const start = 'a'.repeat(4095)
    expect(splitRemoteText(`${start}😀b`)).toEqual([start, '😀b'])
    expect(splitRemoteText('a'.repeat(8192)).map((piece) => piece.length)).toEqual([4096, 4096])
    expect(splitRemoteText('')).toEqual([])
  })
})

describe('replies', () => {
  // The empty name is deliberate: a display without a name is still usable.
  const display = { id: 'main', name: '', width: 1920, height: 1080 }
  const shown = { displays: [display], selectedDisplayId: 'main' }

  // The code stands in when there is no message. A reply without a proper refusal gets the general
  // text and no code.
  test.each([
    [{ ok: false, code: 'BUSY', message: '正忙' }, '正忙', 'BUSY'],
    [{ ok: false, code: 'BUSY' }, 'BUSY', 'BUSY'],
    [{ ok: 1 }, '电脑未返回可用的远程桌面结果，请更新电脑端后重试。', undefined],
    [null, '电脑未返回可用的远程桌面结果，请更新电脑端后重试。', undefined],
  ])('%j is a refusal', (reply, message, code) =>
    expect(() => checkRemoteDesktopReply(reply)).toThrow(expect.objectContaining({ message, code })),
  )

  // The 1 and the missing field both become false. The broken display is left out and the rest of
  // the status stays.
  test('a status tells of every ability only when it says so outright', () =>
    expect(
      readRemoteDesktopStatus({
        available: true,
        enabled: true,
        displays: [display, { id: 'broken' }],
        supportsDisplaySwitch: true,
        supportsQualitySwitch: 1,
      }),
    ).toEqual({
      available: true,
      enabled: true,
      displays: [display],
      supportsDisplaySwitch: true,
      supportsQualitySwitch: false,
      supportsFrameRateSwitch: false,
    }))

  // Settings that are not known do not spoil the session: quality falls back to auto, the frame
  // rate to 30, and an impossible capture size is left out.
  test.each([
    [
      'unknown settings become the usual ones',
      { quality: 'best', frameRate: 31, capture: { width: 0, height: 1 } },
      {},
    ],
    [
      'known ones stay',
      { quality: 'high', frameRate: 60, capture: { width: 9, height: 9 } },
      { quality: 'high', frameRate: 60, capture: { width: 9, height: 9 } },
    ],
  ])('in an opened session %s', (_, settings, kept) =>
    expect(readOpenedRemoteDesktop({ ...direct, iceServers: [], ...shown, ...settings })).toEqual({
      ...direct,
      iceServers: [],
      ...shown,
      quality: 'auto',
      frameRate: 30,
      ...kept,
    }),
  )

  // Unlike in a status, one broken display spoils the whole session here. The network part is
  // valid, so the displays alone decide.
  test.each([
    ['no display', []],
    ['a display without a size', [display, { ...display, width: 0 }]],
    ['33 displays', Array(33).fill(display)],
  ])('a session with %s is useless', (_, displays) =>
    expect(readOpenedRemoteDesktop({ ...offer, ...shown, displays })).toBeUndefined(),
  )

  // A change gets no usual values in place of unknown ones, as an opened session does; the whole
  // answer is refused. The selected display also has to be one of those listed.
  test.each([
    ['tells what is shown', {}, true],
    ['shows a display that is not there', { selectedDisplayId: 'other' }, false],
    ['has an impossible size', { capture: { width: 65_537, height: 1 } }, false],
    ['has an unknown quality', { quality: 'best' }, false],
    ['has an unknown frame rate', { frameRate: 31 }, false],
  ])('a change that %s', (_, settings, known) =>
    expect(readChangedRemoteDesktop({ ...shown, ...settings }) !== undefined).toBe(known),
  )
})

// A bad input number costs the pong only that number, but without sentAt the pong is worthless. An
// error counts even when its message is no text, for the news that inputs are no longer taken must
// not get lost. The last two are no JSON and no text at all.
test.each([
  ['{"type":"pong","sentAt":5,"appliedInputSeq":3}', { type: 'pong', sentAt: 5, appliedInputSeq: 3 }],
  ['{"type":"pong","sentAt":5,"appliedInputSeq":3.5}', { type: 'pong', sentAt: 5 }],
  ['{"type":"pong"}', undefined],
  ['{"type":"system-audio","state":"playing"}', { type: 'system-audio', state: 'playing' }],
  ['{"type":"system-audio","state":"loud"}', undefined],
  ['{"type":"error","message":5}', { type: 'error', message: '' }],
  ['{"type":"news"}', undefined],
  ['pong', undefined],
  [new ArrayBuffer(8), undefined],
])('the computer says %s', (data, notice) => expect(readRemoteControlNotice(data)).toEqual(notice))
