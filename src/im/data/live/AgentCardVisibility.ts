/*
 * Remembers per chat whether the cards of AI colleagues are hidden, in memory for whoever
 * subscribes and in the key-value store for the next start. Only explicit choices are noted;
 * without one, the kind of chat decides. `migrate` needs the list of chats, because the former key
 * didn't tell which groups were showing cards.
 */
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'

const storeKey = 'tovra.im.hideAgentCards.v2'
/** Earlier versions only noted where they were hidden. */
const formerKey = 'tovra.im.hideAgentCards'

interface Choices {
  hidden: readonly string[]
  shown: readonly string[]
}

const texts = (value: unknown) =>
  Array.isArray(value) ? value.filter((item) => typeof item === 'string') : undefined

/**
 * Gives nothing unless both lists are there, so a half-readable entry counts as none.
 */
function readChoices(stored: string | undefined): Choices | undefined {
  const value = parseJson(stored ?? '')
  const [hidden, shown] = isRecord(value) ? [texts(value.hidden), texts(value.shown)] : []
  return hidden && shown && { hidden, shown }
}

/** In which chats this phone shows what AI colleagues are working on: groups hide it until somebody asks for it. */
export class AgentCardVisibility extends Store<Choices> {
  #isMigrated: boolean

  constructor(private readonly store: KeyValueStore = keyValue) {
    const stored = readChoices(store.get(storeKey))
    super(stored ?? { hidden: [], shown: [] })
    this.#isMigrated = stored !== undefined
  }

  isAgentCardsHidden(conv: string) {
    const { hidden, shown } = this.snapshot()
    // A group in neither list is hidden, any other chat in neither is shown. Should a chat be in
    // both, `hidden` wins.
    return hidden.includes(conv) || (isGroupChat(conv) && !shown.includes(conv))
  }

  toggle = (conv: string) => {
    const wasHidden = this.isAgentCardsHidden(conv)
    // Taking the chat out of both lists first keeps it from ending up in both, or twice in one.
    const without = (list: readonly string[]) => list.filter((other) => other !== conv)
    const { hidden, shown } = this.snapshot()
    this.#set({
      hidden: [...without(hidden), ...(wasHidden ? [] : [conv])],
      shown: [...without(shown), ...(wasHidden ? [conv] : [])],
    })
  }

  /** Groups that showed them before go on doing so. */
  migrate(convs: readonly string[]) {
    // An empty list doesn't use up the one migration, as the chats may not have been loaded yet.
    if (this.#isMigrated || convs.length === 0) return
    this.#isMigrated = true
    const hidden = texts(parseJson(this.store.get(formerKey) ?? ''))
    // With groups A and B and only B noted as hidden, A goes into `shown`. Without a former entry
    // no group does, and all keep the default.
    const shown = hidden ? convs.filter((conv) => isGroupChat(conv) && !hidden.includes(conv)) : []
    this.#set({ hidden: hidden ?? [], shown })
  }

  #set(choices: Choices) {
    this.store.set(storeKey, JSON.stringify(choices))
    this.change(choices)
  }
}
