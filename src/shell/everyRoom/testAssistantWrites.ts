/*
 * Writes and reads what somebody exchanges with assistants and models, so that a test can compare
 * what was sent with what has arrived. The entries of `assistantWrites` return `write`, which
 * tells whether a change went through, and `there`, which asks the computer or the relay afresh
 * and doesn't trust the local stores. The sights open one thing after another and let a test see
 * which of them is shown in the end.
 */
import { ConversationCoordinator } from '#agent/chat/ConversationCoordinator.ts'
import { ImageDraftStore } from '#agent/chat/sending/enclosures/ImageDraftStore.ts'
import { HostedChat } from '#agent/hosted/HostedChat.ts'
import { HostedChatApi } from '#agent/hosted/HostedChatApi.ts'
import { textOfTopChat } from '#agent/hosted/records.ts'
import { CodeHost } from '#agent/sessions/list/CodeHost.ts'
import { HostSessions } from '#agent/sessions/list/HostSessions.ts'
import { SessionActions } from '#agent/sessions/list/SessionActions.ts'
import { readSessionRow } from '#agent/sessions/rows/sessionListRow.ts'
import { HistorySearch } from '#agent/sessions/search/HistorySearch.ts'
import { AppAttentionAdapter } from '#attention/inbox/AppAttentionAdapter.ts'
import { AttentionInboxStore } from '#attention/inbox/AttentionInboxStore.ts'
import { CloudHosts } from '#hosts/cloud/CloudHosts.ts'
import { systemClock } from '#platform/clock.ts'
import { keyValue } from '#platform/keyValue.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import { signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isRecord, readRows } from '#shared/records.ts'
import type { Somebody } from './testLine.ts'
import { inTurn } from './testOfficeWrites.ts'
import { noPause, type Sight } from './testSights.ts'
import type { Writes } from './testWrites.ts'

const device = 'pc-studio'

/** Without the copies that the phone brings for a later tap, while other rows are tested already. */
async function sessionsOf(ctl: MultiNodeController) {
  // `after` schedules nothing and returns a cancel function that does nothing, while the rest of
  // the clock stays real. What is needed is therefore loaded explicitly by `reload`.
  const host = new CodeHost(ctl, device, { ...systemClock, after: () => () => {} })
  const sessions = new HostSessions(host)
  await sessions.reload()
  return { host, sessions, actions: new SessionActions(host, sessions, new HistorySearch(host)) }
}

export const assistantWrites: Writes = {
  async 'the model of a conversation'({ ctl }) {
    await ctl.fetchHosted()
    const place = { id: 'workspace-main', world: 'workspace', host: device } as const
    const { binding, models } = new ConversationCoordinator(ctl, place, { consents: async () => true })
    const [one, other] = ctl.hostedModels
    // A test writes free texts, but a model can be just one of two ids. `choose` turns a text into
    // an id, and `textOf` turns the id back for comparison. At least two hosted models are needed.
    const turns = inTurn(one!.id, other!.id)
    const shown = () => [turns.textOf(binding.model?.model ?? '')]
    return {
      write: (text) => models.chooseModel(turns.choose(text)),
      shown,
      async there() {
        const session = await computerOf(ctl, device, 'workspace').command('sessions.get', { id: place.id })
        return isRecord(session) ? [turns.textOf(String(session.model))] : []
      },
    }
  },
  async 'the title of a conversation'({ ctl }) {
    const book = await sessionsOf(ctl)
    // Takes the first session in the list, so the computer must have at least one.
    const [session] = book.sessions.snapshot().rows!
    const host = ctl.hosts.find((row) => row.device === device)!
    return {
      // A refused rename rejects. Both outcomes are turned into a boolean, so the test sees a
      // refusal as false and not as an exception.
      write: (title) =>
        book.actions.rename(session!.id, title, host).then(
          () => true,
          () => false,
        ),
      // Reads the titles from the computer itself, as the local list could show a new title that
      // never arrived there.
      there: async () =>
        readRows(await book.host.command('sessions.list', { limit: 200 }), readSessionRow)!.map(
          ({ title }) => title,
        ),
    }
  },
  async 'a word to a model'({ ctl }) {
    await ctl.fetchHosted()
    const signIn = signedInTo(ctl)
    const chat = new HostedChat(signIn, {
      clock: systemClock,
      storage: keyValue,
      images: new ImageDraftStore(keyValue),
      consents: async () => true,
      readAloud: () => {},
      onReturn: () => () => {},
    })
    const api = new HostedChatApi(signIn)
    return {
      async write(text) {
        const { composer } = chat.snapshot()
        composer.write(text)
        await chat.sendTopChatMessage()
        // Reads a new snapshot after sending. An empty composer counts as success, since text that
        // is still there wasn't taken.
        return chat.snapshot().composer.isEmpty
      },
      typed: () => chat.snapshot().composer.snapshot().text,
      // Gathers the user's words from each chat, including those still queued behind a running
      // answer. Leaving out the queue would make an accepted message look lost.
      async there() {
        const chats = await Promise.all((await api.sessions()).map(({ id }) => api.session(id)))
        return chats.flatMap((chat) => [
          ...(chat?.messages ?? []).filter(({ role }) => role === 'user').map(textOfTopChat),
          ...(chat?.queued ?? []).map(({ text }) => text),
        ])
      },
    }
  },
}

export const assistantSights: Record<string, (who: Somebody) => Promise<Sight> | Sight> = {
  async 'what an assistant asks'({ ctl, order }) {
    const ask = (question: string) => {
      const request = { question, options: [], allowFreeText: true }
      // The order gives back the id of the new question, which `openRequest` needs. The cast is
      // there because its declared type says otherwise.
      return order('ask', { device, kind: 'question', request }) as unknown as string
    }
    // Both questions exist before the store starts, so either can be opened without waiting for
    // news.
    const [one, other] = [ask('哪天'), ask('几点')]
    const store = new AttentionInboxStore(new AppAttentionAdapter(ctl, new CloudHosts(ctl), async () => true))
    store.start()
    return {
      first: () => store.openRequest(device, one),
      second: () => store.openRequest(device, other),
      seen: () => store.snapshot().opened?.question?.question,
    }
  },
  'a search of past conversations'({ ctl }) {
    // `noPause` takes the place of the real clock, so the second search can follow the first
    // without a delay for typing.
    const history = new HistorySearch(new CodeHost(ctl, device, noPause))
    return {
      first: () => history.begin('笔记'),
      second: () => history.begin('菜谱'),
      seen: () => history.snapshot().search,
    }
  },
}
