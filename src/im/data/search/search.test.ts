/*
 * Runs the searches against a sandbox relay, where messages are ordered on behalf of other users
 * and answers are awaited with `vi.waitFor`. Global searches are checked both in the store's
 * snapshot and in the sections built from it; searches within one chat go through `ConvSearch`.
 * Failures are simulated by replacing `ask`, and the last test replaces the clock as well, so that
 * no real time passes.
 */
import { expect, test, vi } from 'vitest'
import { peopleNames } from '#people/contacts/names.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { readConversation } from '#shared/im/conversations.ts'
import { startSandbox } from '../../../../sandbox/server.ts'
import { testGroup } from '../groups/testGroup.ts'
import { ConvSearch } from './ConvSearch.ts'
import { imSearchSections } from './imSearchSections.ts'

const it = testGroup(startSandbox)

const write = (text: string) => it.order('message', { from: 'lin', text, conv: it.conv })

test('a search finds people, groups and what was said', async () => {
  write('周六带水')
  write('谁带水果')
  const { chats, search, signIn } = await it.start()
  // The group section is built from the chat rows, so both messages have to be in the list first.
  await vi.waitFor(() => expect(chats.find(it.conv)?.lastSeq).toBe(2))
  const ask = vi.spyOn(signIn, 'ask')
  const sections = () =>
    imSearchSections({
      search: search.snapshot(),
      chats: chats.snapshot().rows,
      contacts: { friends: [{ username: 'lin' }], bots: [] },
      orgs: [],
      names: peopleNames({ remarks: new Map([['lin', '水哥']]), nicknames: new Map(), bots: [] }, []),
      me: it.username,
      locale: 'zh-CN',
      tr: (text) => text,
    })
  // A new query cancels the timer of the one before, while a text that comes to the same query
  // only changes `text`. So three calls end in two requests, one by `group` and one by `conv`.
  search.runImSearch('带')
  search.runImSearch(' 水  ')
  search.runImSearch('水')
  expect(search.snapshot()).toMatchObject({ text: '水', query: '水', chats: undefined })
  await vi.waitFor(() => expect(search.snapshot().chats).toBeDefined())
  expect(ask).toHaveBeenCalledTimes(2)
  // 水哥 is only the remark for `lin`, yet it finds both the contact and the group that `lin` is in.
  // Both messages contain 水, hence a count of 2 with the later one as `latest`.
  expect(sections()).toMatchObject({
    contacts: { total: 1, items: [{ match: { name: '水哥' } }] },
    groups: { total: 1, items: [{ match: { members: [{ name: '水哥' }] } }] },
    messages: { total: 1, items: [{ row: { conv: it.conv, count: 2, latest: { body: '谁带水果' } } }] },
  })
  // None of the names handed in above is 阿远, so this hit has to wait for the relay's answer about
  // members.
  search.runImSearch('阿远')
  await vi.waitFor(() => expect(sections().groups?.items).toMatchObject([{ match: { memberTotal: 1 } }]))
  // 65 characters are no search: the query becomes empty at once and no timer starts. The count
  // stays at 4, two requests for each of the two queries that were asked.
  search.runImSearch('a'.repeat(65))
  expect(search.snapshot()).toMatchObject({ query: '', chats: { rows: [], hasFailed: false } })
  expect(ask).toHaveBeenCalledTimes(4)
})

test('whoever one has a chat with is found by name, once, and so is the chat of one’s own devices', () => {
  // Fields given later win, so a chat can replace the id and kind set here.
  const chat = (fields: object) => readConversation({ id: 'd:1', kind: 'direct', ...fields })!
  const found = (query: string) =>
    imSearchSections({
      search: { query, chats: undefined, groups: undefined },
      chats: [
        chat({ peer: 'yuan' }),
        chat({ peer: 'Lin' }),
        chat({ peer: 'robin', peerBot: true }),
        chat({ id: 's:ann', kind: 'self', system: 'file-transfer' }),
      ],
      contacts: { friends: [{ username: 'lin' }], bots: [] },
      orgs: [],
      names: peopleNames(
        { remarks: new Map(), nicknames: new Map([['yuan', '阿远']]), bots: [] } as never,
        [],
      ),
      me: 'ann',
      locale: 'zh-CN',
      tr: (text) => text,
    }).contacts?.items.map(({ match, row }) => [match.name, row.bot ?? row.ownDevices?.id])
  // `yuan` is no friend and in no organisation here; the direct chat alone makes the account
  // known.
  expect(found('阿远')).toEqual([['阿远', undefined]])
  // The friend `lin` and the chat peer `Lin` are one person, so a single row is expected.
  expect(found('lin')).toEqual([['lin', undefined]])
  expect(found('robin')).toEqual([['robin', true]])
  expect(found('文件')).toEqual([['文件传输助手', 's:ann']])
})

test('what comes later is found by asking again, and hits stay until the answer', async () => {
  const { search, signIn } = await it.start()
  const words = () => search.snapshot().chats?.rows.map(({ latest }) => latest.body)
  search.runImSearch('带水')
  // An empty list means that the relay has answered; until then `chats` is undefined and so is
  // `words()`.
  await vi.waitFor(() => expect(words()).toEqual([]))
  write('谁带水')
  // Running the same query again would only set the text, so it takes `askAgain` to find the new
  // message.
  await search.askAgain()
  expect(words()).toEqual(['谁带水'])
  const ask = vi.spyOn(signIn, 'ask').mockResolvedValue({ error: 'offline' })
  // Not awaited yet, so that the next line sees the old hits while the request is under way.
  const asking = search.askAgain()
  expect(words()).toEqual(['谁带水'])
  await asking
  expect([words(), search.snapshot().chats?.hasFailed]).toEqual([['谁带水'], true])
  ask.mockRestore()
  // There are rows, so the failure mark goes at once and the hits stay in place until the answer.
  await search.askAgain()
  expect(search.snapshot().chats).toMatchObject({ rows: [{}], hasFailed: false })
})

test('a search that fails says so, and can be tried again', async () => {
  write('周六带水')
  const { search, signIn } = await it.start()
  const ask = vi.spyOn(signIn, 'ask').mockResolvedValue({ error: 'offline' })
  search.runImSearch('带水')
  // The first answer fails with no hits to keep, so the rows are empty and only `hasFailed` tells
  // this from finding nothing.
  await vi.waitFor(() => expect(search.snapshot().chats?.hasFailed).toBe(true))
  ask.mockRestore()
  void search.askAgain()
  await vi.waitFor(() => expect(search.snapshot().chats).toMatchObject({ rows: [{}], hasFailed: false }))
})

test('one chat is searched to its beginning; hits stay until the next answer', async () => {
  it.order('messages', { conv: it.conv, count: 60 })
  const found = new ConvSearch(await it.start(), it.conv)
  const seqs = () => found.snapshot().rows.map(({ seq }) => seq)
  found.searchConversationHistory('5')
  found.searchConversationHistory(' 5 ')
  expect(found.snapshot()).toMatchObject({ rows: [], isLoaded: false, isLoading: false })
  // Of 60 messages, those whose number contains a 5 are found, newest first: ten from 59 to 50,
  // then 45, 35, 25, 15 and 5.
  await vi.waitFor(() => expect(seqs()).toEqual([59, 58, 57, 56, 55, 54, 53, 52, 51, 50, 45, 35, 25, 15, 5]))
  // Emptying the search right after starting another leaves the 15 earlier hits and nothing
  // loading.
  found.start('1')
  found.start('')
  expect(seqs()).toHaveLength(15)
  expect(found.snapshot().isLoading).toBe(false)
  it.order('messages', { conv: it.conv, count: 60 })
  found.start('1')
  // Of 120 messages, 40 have a 1 in their number: 19 below 100 and 21 from 100 to 120. The first
  // page brings 20.
  await vi.waitFor(() => expect(found.snapshot()).toMatchObject({ rows: { length: 20 }, more: true }))
  // Two calls at the same time must add the second page only once, which makes 40 hits.
  await Promise.all([found.loadMoreSearchHits(), found.loadMoreSearchHits()])
  expect(seqs()).toHaveLength(40)
  expect(found.snapshot()).toMatchObject({ more: false, isLoading: false })
})

test('only the last words are searched for, and nothing once they are gone', async () => {
  const clock = new ManualClock()
  const ask = vi.fn(async (..._: unknown[]) => ({ ok: { results: [], more: false } }))
  const found = new ConvSearch({ signIn: { ask } as never, surroundings: { clock } }, it.conv)
  for (const text of ['帐', '帐篷']) found.searchConversationHistory(text)
  // This clock moves only when told to, so both texts are written before any pause can end.
  await clock.advance(10_000)
  expect(ask.mock.calls.map(([, path]) => new URLSearchParams(String(path).split('?')[1]).get('q'))).toEqual([
    '帐篷',
  ])
  for (const text of ['帐', '']) found.searchConversationHistory(text)
  await clock.advance(10_000)
  // The count covers the whole test: the one call is that for 帐篷, and emptying the text has called
  // off the search for 帐.
  expect(ask).toHaveBeenCalledOnce()
})
