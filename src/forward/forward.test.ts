/*
 * Runs the forwarding of messages, records, contact cards, outside content and single messages to
 * an AI against a sandbox relay, and reads back what arrived. Each test signs in through start,
 * which makes a group with three messages and a run that the test changes where it needs to. What
 * counts is who got what, in which order, how often, and which reasons the user is told. The
 * ledger behind Forwarding outlives a single instance, so some tests make a second one to play a
 * later forward.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { signInTo } from '#im/data/testSignIn.ts'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { testPhone } from '#relay/testPhone.ts'
import { AiConsentDeclinedError } from '#shared/account/AiConsentStore.ts'
import { parseRecord } from '#shared/im/messageBodies.ts'
import { readMessage } from '#shared/im/messages.ts'
import { startSandbox } from '../../sandbox/server.ts'
import { forwardToAi } from './ai/forwardToAi.ts'
import { canForward } from './canForward.ts'
import { type ForwardSource, forwardToTargets, outcomeText } from './chat/forwardToTargets.ts'
import { sendContent } from './content/sendContent.ts'
import { Forwarding } from './ledger/Forwarding.ts'
import type { RecipientTarget } from './picker/recipients.ts'

vi.stubGlobal('window', new EventTarget())
const { get, remove, set } = memoryKeyValue()
vi.stubGlobal('localStorage', { getItem: get, removeItem: remove, setItem: set })
/**
 * Hoisted because vi.mock is moved above the imports, where an ordinary constant wouldn't exist
 * yet. Tests can make ensure reject to play a user who declines.
 */
const consent = vi.hoisted(() => ({ ensure: vi.fn(async () => {}) }))
vi.mock('#shared/account/aiConsent.ts', () => ({ aiConsentStore: consent }))

const lin: RecipientTarget = { key: 'u:lin', kind: 'contact', to: 'lin', name: '林夏' }
/**
 * Unknown to the sandbox, so sending to this target fails with 没有这个用户.
 */
const nobody: RecipientTarget = { key: 'u:nobody', kind: 'contact', to: 'nobody', name: '没有' }
const studio: RecipientTarget = {
  key: 's:pc-studio',
  kind: 'assistant',
  ai: { host: 'pc-studio' },
  name: '助理',
}

const phones = testPhone(startSandbox)
let account: Record<string, string>
beforeEach(() => {
  account = phones.newAccount()
})

/** Somebody in a group in which Lin has written three messages. */
async function start() {
  const { close, messaging } = await signInTo(phones, account)
  const { ctl, ask } = messaging.signIn
  const order = { account: account.username, title: '设计组', members: ['lin'] }
  const { conv } = phones.sandbox.control({ action: 'group', ...order }) as { conv: string }
  // In the new group these become seqs 1, 2 and 3, which the tests below name.
  for (const text of ['一', '二', '三'])
    phones.sandbox.control({ action: 'message', account: account.username, from: 'lin', text, conv })
  const sentTo = async (target: string) => {
    const rows = (await messaging.chats.refreshConversations())!
    // A person is found by peer, an AI by the start of its chat's id, as with a: for an assistant.
    // Without such a chat the answer is an empty list, which the tests use to show that nothing
    // went out.
    const row = rows.find(({ id, peer }) => peer === target || id.startsWith(target))
    if (!row) return []
    const path = `/app/im/pull?conv=${encodeURIComponent(row.id)}&since=0&limit=50`
    const { messages } = (await ask('GET', path))!.ok as { messages: unknown[] }
    return messages
      .map((message) => readMessage(message)!)
      .filter(({ sender }) => sender === account.username)
  }
  const forwarding = new Forwarding(messaging.signIn, async () => true)
  // The same id back means that no copy was needed, so messages are forwarded as they are.
  const files = { forPeople: async (id: string) => id }
  const run = { ctl, files, forwarding, isListed: () => true, onBusy: () => {} }
  return { close, conv, forwarding, run, sentTo, signIn: messaging.signIn }
}

const bodies = (messages: readonly { body: string }[]) => messages.map(({ body }) => body)

test('messages arrive in their order with a person and an AI; whoever failed gets them with the next try', async () => {
  const { close, conv, run, sentTo } = await start()
  const source: ForwardSource = { kind: 'messages', conv, seqs: [1, 2, 3] }
  // The target that fails stands in the middle, so the assistant after it shows that the run goes
  // on.
  const outcome = await forwardToTargets({ ...run, source }, [lin, nobody, studio], '看看')
  expect(outcome).toMatchObject({ done: [lin.key, studio.key], failed: 1 })
  expect(outcomeText(outcome)).toBe('已转发给 2 个,1 个失败；没有这个用户')
  // The same Forwarding again, for two who have everything already: each list below still has four
  // entries, not eight.
  await forwardToTargets({ ...run, source }, [lin, studio], '看看')
  expect(bodies(await sentTo('lin'))).toEqual(['一', '二', '三', '看看'])
  expect(bodies(await sentTo('a:'))).toEqual(['一', '二', '三', '看看'])
  close()
})

test('a film that isn’t to tell its place goes to nobody but an AI, and is asked about once, before all else', async () => {
  const { close, conv, run, sentTo } = await start()
  // Every call rejects, as for a film whose place the user doesn't want to tell.
  const forPeople = vi.fn((_: string) => Promise.reject(new Error('没有转发')))
  const [photo, film] = ['日出.jpg', '日落.mp4'].map((name) => ({ fileId: name, name }))
  const files = new Map([
    [1, photo!],
    [2, film!],
  ])
  const source: ForwardSource = { kind: 'messages', conv, seqs: [1, 2], files }
  // Lin's turn starts the cleaning and fails. The assistant's source has no files to clean, so it
  // gets both messages. The last target meets the same rejected promise: no second question, and
  // one reason for two failures.
  const outcome = await forwardToTargets({ ...run, files: { forPeople }, source }, [lin, studio, nobody], '')
  expect(outcome).toEqual({ done: [studio.key], failed: 2, reasons: ['没有转发'] })
  // Films come before photos in the cleaning, so its failure at seq 2 means the photo at seq 1 was
  // never looked at, and Lin got nothing at all.
  expect([forPeople.mock.calls.map(([id]) => id), await sentTo('lin')]).toEqual([['日落.mp4'], []])
  close()
})

test('a person whom the first try brought among the recent chats gets it once', async () => {
  const { close, conv, run, sentTo } = await start()
  const source: ForwardSource = { kind: 'messages', conv, seqs: [1] }
  // Another key for the same person, as a recent chat instead of a contact. Parts are keyed by the
  // lasting name, which both share, so the second target adds nothing.
  const chat: RecipientTarget = { ...lin, key: 'c:d:lin', kind: 'direct' }
  await forwardToTargets({ ...run, source }, [lin, chat], '看看')
  expect(bodies(await sentTo('lin'))).toEqual(['一', '看看'])
  close()
})

test('after another sign-in nothing more goes out', async () => {
  const { close, conv, run, sentTo, signIn } = await start()
  let isCurrent = true
  const forwarding = new Forwarding(
    { ctl: signIn.ctl, me: signIn.me, isCurrent: () => isCurrent },
    async () => true,
  )
  const source: ForwardSource = { kind: 'messages', conv, seqs: [1] }
  const onBusy = (text: string) => {
    // onBusy is called just before each target is served, so the account is current for Lin and no
    // longer for the assistant.
    isCurrent = text.includes(lin.name)
  }
  const outcome = await forwardToTargets({ ...run, forwarding, source, onBusy }, [lin, studio], '')
  expect(outcome).toEqual({ done: [lin.key], failed: 1, reasons: ['登录账号已切换，消息未发送'] })
  expect(await sentTo('a:')).toEqual([])
  close()
})

test('nobody who signs in meanwhile reads who has got a part of it', async () => {
  const { close, conv, run, sentTo, signIn } = await start()
  let isCurrent = true
  const forwarding = new Forwarding(
    { ctl: signIn.ctl, me: signIn.me, isCurrent: () => isCurrent },
    async () => true,
  )
  const send = forwarding.send.bind(forwarding)
  vi.spyOn(forwarding, 'send').mockImplementation(async (part) => {
    await send(part)
    // The switch comes after the first of two messages has arrived, so the second is refused and
    // Lin has a part.
    isCurrent = false
  })
  const source: ForwardSource = { kind: 'messages', conv, seqs: [1, 2] }
  const { reasons } = await forwardToTargets({ ...run, forwarding, source }, [lin], '')
  // Only the reason for the stop is there. That Lin has one message isn't told, as another account
  // may be reading.
  expect([reasons, bodies(await sentTo('lin'))]).toEqual([['登录账号已切换，消息未发送'], ['一']])
  close()
})

test('what an earlier forward has left is asked about once, and only its own account', async () => {
  const { close, conv, run, sentTo, signIn } = await start()
  const source: ForwardSource = { kind: 'messages', conv, seqs: [1, 2, 3] }
  // This run is never closed with finish, so its parts stay behind for the next Forwarding to
  // find.
  await forwardToTargets({ ...run, source }, [lin], '')
  const recover = vi.fn(async () => true)
  // The answer is yes, so the parts that went out are taken as sent, and Lin's list keeps its
  // three messages.
  await forwardToTargets({ ...run, source, forwarding: new Forwarding(signIn, recover) }, [lin], '')
  expect(recover).toHaveBeenCalledTimes(1)
  expect(bodies(await sentTo('lin'))).toEqual(['一', '二', '三'])
  const { ctl, isCurrent } = signIn
  // Other people's leftovers don't count: with a different me the question isn't asked, and the
  // number of calls stays at 1.
  const forwarding = new Forwarding({ ctl, isCurrent, me: 'somebody else' }, recover)
  await forwardToTargets({ ...run, source, forwarding }, [lin], '')
  expect(recover).toHaveBeenCalledTimes(1)
  close()
})

test('merged they are one record; a contact card is a text', async () => {
  const { close, conv, run, sentTo } = await start()
  // Seq 2 is left out on purpose; the record must hold just the first and the third message.
  const record: ForwardSource = { kind: 'record', conv, seqs: [1, 3], title: '设计组的聊天记录' }
  await forwardToTargets({ ...run, source: record }, [lin], '')
  await forwardToTargets({ ...run, source: { kind: 'contact', username: 'chen' } }, [lin], '')
  const [first, second] = await sentTo('lin')
  expect(parseRecord(first!.body)).toMatchObject({
    title: '设计组的聊天记录',
    items: [{ body: '一' }, { body: '三' }],
  })
  expect(second!.body).toBe('[个人名片] chen')
  close()
})

test('nobody but AIs and oneself is told the folders of a computer', async () => {
  const { close, conv, run, sentTo, signIn } = await start()
  // For people the words of seq 2 are replaced by a bare file name; seq 1 has no entry and is
  // forwarded as it is.
  const messages = { conv, seqs: [1, 2], forPeople: new Map([[2, '复盘.pdf']]) }
  const own: RecipientTarget = { key: 'c:s', kind: 'self', conv: `s:${signIn.me}`, name: '文件传输助手' }
  await forwardToTargets({ ...run, source: { kind: 'messages', ...messages } }, [lin, studio], '')
  expect(bodies(await sentTo('lin'))).toEqual(['一', '复盘.pdf'])
  expect(bodies(await sentTo('a:'))).toEqual(['一', '二'])
  // A record names its messages by seq and has no room for replaced words. Lin is therefore
  // refused before anything is sent, while the user's own device gets it, since forPeople is
  // dropped for it.
  const record: ForwardSource = { kind: 'record', ...messages, title: '聊天记录' }
  const merged = await forwardToTargets({ ...run, source: record }, [lin, own], '')
  expect(merged).toMatchObject({ done: [own.key], reasons: [expect.stringContaining('逐条转发')] })
  expect(await sentTo('lin')).toHaveLength(2)
  close()
})

test('an AI that is gone fails with its reason; that the user wants no AI has been told', async () => {
  const { close, conv, run, sentTo } = await start()
  const source: ForwardSource = { kind: 'messages', conv, seqs: [1] }
  // The check comes before consent and before the relay is asked to open the private chat.
  const gone = await forwardToTargets({ ...run, source, isListed: () => false }, [studio], '')
  expect(gone.reasons).toEqual(['助理不可用'])
  consent.ensure.mockRejectedValueOnce(new AiConsentDeclinedError('未同意'))
  const declined = await forwardToTargets({ ...run, source }, [studio, lin], '')
  // The declined target counts as failed but adds no reason, and Lin after it is still served.
  expect(declined).toEqual({ done: [lin.key], failed: 1, reasons: [] })
  expect(await sentTo('a:')).toEqual([])
  close()
})

test('an AI gets the words of a message, or its file with all that is known of it', async () => {
  const { close, conv, forwarding, sentTo } = await start()
  const fileId = 'f-7c1e40'
  const video = { durationMs: 4000, width: 320, height: 180 }
  const code = JSON.stringify({ code: 'let tea', lang: 'js' })
  const message = { seq: 9, id: 'x', sender: 'lin', at: 0 }
  // The body carries more than the id, and the length and size of the film must arrive with it.
  const file = { ...message, seq: 10, type: 'file', body: JSON.stringify({ fileId, name: 'a.mp4', video }) }
  const ai = { host: 'pc-studio' }
  await forwardToAi(forwarding, { conv, message: { ...message, type: 'code', body: code } }, ai, '改一下')
  await forwardToAi(forwarding, { conv, message: file }, ai, '')
  // The note follows the message it belongs to, and the file sent without a note comes last.
  const [text, note, sent] = await sentTo('a:')
  expect([text!.body, note!.body]).toEqual(['let tea', '改一下'])
  expect(JSON.parse(sent!.body)).toMatchObject({ fileId, video })
  const place = { ...message, type: 'location', body: '{}' }
  await expect(forwardToAi(forwarding, { conv, message: place }, ai, '')).rejects.toThrow(
    '此消息类型暂不支持转发给助理',
  )
  // A time of 1 lies long past, so the file can neither be offered for forwarding nor sent.
  const expired = { ...file, mediaExpiresAt: 1 }
  expect([canForward(file), canForward(expired)]).toEqual([true, false])
  await expect(forwardToAi(forwarding, { conv, message: expired }, ai, '')).rejects.toThrow('文件已过期')
  close()
})

test('an AI gets a message again when somebody opens another sheet for it, without a question', async () => {
  const { close, conv, sentTo, signIn } = await start()
  const message = { seq: 9, id: 'x', sender: 'lin', at: 0, type: 'text', body: '看下这个' }
  const recover = vi.fn(async () => true)
  // Each round makes its own Forwarding, as a newly opened sheet would. The first leaves nothing
  // to ask about, so the same words arrive twice.
  for (const _ of [1, 2]) {
    const forwarding = new Forwarding(signIn, recover)
    await forwardToAi(forwarding, { conv, message }, { host: 'pc-studio' }, '')
  }
  expect(recover).not.toHaveBeenCalled()
  expect(bodies(await sentTo('a:'))).toEqual(['看下这个', '看下这个'])
  close()
})

test('files of the computer are named to people and given to AIs; the first failure ends it', async () => {
  const { close, forwarding, run, sentTo } = await start()
  // Three ways to name a file: a link within a sentence, a bold MEDIA line with a size, and a bare
  // MEDIA line. The link stays part of the text, the two others become attachments.
  const text =
    '做好了 [六月](/home/demo/六月.pdf)\n**MEDIA: /home/demo/a.pdf** (2 KB)\nMEDIA:/home/demo/b.pdf'
  const fromComputer = vi.fn(async (_: string) => 'f-91ab02')
  const forPeople = async (id: string) => id
  const files = { attached: async () => [], forPeople, fromComputer, ofText: async () => 'f-91ab02' }
  const onReached = vi.fn()
  const content = { ...run, files, onReached, host: 'pc-studio', payload: { origin: '助理', text } }
  // Unlike forwardToTargets, sendContent stops at the first failure, so the assistant after it
  // gets nothing.
  await expect(sendContent(content, [lin, nobody, studio], '第一')).rejects.toThrow('没有这个用户')
  expect(onReached.mock.calls).toEqual([[lin]])
  expect(await sentTo('a:')).toEqual([])
  // Lin has the text and the names from the first try and gets only the new note, whose words are
  // part of its key. The 2 counts the files that Lin got by name only.
  expect(await sendContent(content, [lin, studio], '第二')).toBe(2)
  forwarding.finish()
  const toLin = bodies(await sentTo('lin'))
  expect(toLin).toEqual(['做好了 六月', '[文件] a.pdf\n[文件] b.pdf', '第一', '第二'])
  // The files were first needed when the assistant's turn came in the second try, so each was
  // fetched once.
  expect(fromComputer.mock.calls).toEqual([['/home/demo/a.pdf'], ['/home/demo/b.pdf']])
  const toAi = await sentTo('a:')
  expect(toAi.map(({ type }) => type)).toEqual(['text', 'file', 'file', 'text'])
  // The assistant keeps the path that was taken out of Lin's text.
  expect(toAi[0]!.body).toContain('/home/demo/六月.pdf')
  // A person gets more words than a message takes as a file.
  await sendContent({ ...content, payload: { origin: '助理', text: '长'.repeat(20_001) } }, [lin], '')
  // The 20,001 characters are above the threshold, and with an empty note the text file is the
  // last thing sent.
  expect((await sentTo('lin')).at(-1)?.type).toBe('file')
  close()
})
