/*
 * Gives screen tests a chat whose view is a real `Store` and whose actions are vitest mocks. Tests
 * push state in with `show` or `turnTo` and then look at the mocks. The mocks change nothing in
 * the view, so a test has to show the outcome of an action itself.
 */
import { vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { Store } from '#shared/Store.ts'
import { ComposerDraft } from '../../chat/sending/ComposerDraft.ts'
import type { HostedChat } from '../HostedChat.ts'
import type { HostedChatView } from '../HostedChatView.ts'
import type { TopChatMessage } from '../records.ts'

const actions = () =>
  new Proxy({} as Record<string, ReturnType<typeof vi.fn>>, {
    // Makes a mock when a name is first read and keeps it, so the component and the test's
    // expectation get the same function.
    get: (known, name: string) => (known[name] ??= vi.fn(async () => {})),
  })

/** What the screen reads of a chat, to be set by a test, and what it asks for. */
export class TestChat extends Store<HostedChatView> {
  inSight: object = {}
  readonly rewriting = actions()
  readonly sendTopChatMessage = vi.fn(async () => {})
  readonly deleteTopChat = vi.fn(async () => {})

  constructor(view: Partial<HostedChatView> = {}) {
    super({
      title: '',
      messages: [],
      isLoading: false,
      isRunning: false,
      liveText: '',
      liveReasoning: '',
      queued: [],
      queuedEdits: [],
      messageEdits: [],
      composer: new ComposerDraft(memoryKeyValue(), 'draft', 'ann'),
      ...view,
    })
  }

  show = (changes: Partial<HostedChatView>) => this.change(changes)

  turnTo(changes: Partial<HostedChatView>) {
    // Replaced before the change, so whoever reacts to the change already finds the new object.
    this.inSight = {}
    this.change(changes)
  }

  get asChat() {
    return this as unknown as HostedChat
  }
}

export const said = (role: TopChatMessage['role'], id: string, text: string): TopChatMessage => ({
  id,
  role,
  createdAt: 0,
  content: [{ type: 'text', text }],
})
