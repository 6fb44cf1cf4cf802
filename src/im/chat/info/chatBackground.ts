/*
 * Keeps, for each conversation, what is drawn behind its thread: one of a fixed set of gradients
 * or a picture held as a data URL. `ChatBackgrounds` puts a map in front of the key-value store:
 * `of` fills it through a reader that checks what was stored, and `choose` writes to the store
 * first, then to the map, then tells the subscribers. `chatBackgroundStyle` stands apart from that
 * state and only turns a choice into CSS.
 */
import type { CSSProperties } from 'react'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { Listeners } from '#shared/Listeners.ts'
import { isRecord } from '#shared/records.ts'

/**
 * The ids are what gets stored, so a choice whose id is taken out of this list reads back as no
 * background. `as const` keeps them literal, and `ChatBackground` derives its allowed ids from
 * them.
 */
export const chatBackgroundPresets = [
  { id: 'mist', label: '雾蓝', from: 'rgba(86,132,178,.22)', to: 'rgba(86,132,178,.04)' },
  { id: 'sand', label: '暖砂', from: 'rgba(190,150,96,.20)', to: 'rgba(190,150,96,.04)' },
  { id: 'bamboo', label: '竹青', from: 'rgba(96,160,128,.20)', to: 'rgba(96,160,128,.04)' },
  { id: 'lotus', label: '藕粉', from: 'rgba(190,120,150,.20)', to: 'rgba(190,120,150,.04)' },
  { id: 'graphite', label: '石墨', from: 'rgba(120,130,145,.22)', to: 'rgba(120,130,145,.05)' },
] as const

export type ChatBackground =
  | { kind: 'preset'; id: (typeof chatBackgroundPresets)[number]['id'] }
  /** A data URL. */
  | { kind: 'image'; url: string }

const keyOf = (conv: string) => `im-chat-bg:${conv}`

/** Nothing stands for the usual look. */
function readChatBackground(store: KeyValueStore, conv: string): ChatBackground | undefined {
  const stored = parseJson(store.get(keyOf(conv)) ?? '')
  if (!isRecord(stored)) return undefined
  const { id, kind, url } = stored
  // What was stored is checked again before use: a URL that doesn't begin with `data:image/`
  // counts as nothing chosen.
  if (kind === 'image' && typeof url === 'string' && url.startsWith('data:image/')) return { kind, url }
  const preset = kind === 'preset' && chatBackgroundPresets.find((one) => one.id === id)
  return preset ? { kind: 'preset', id: preset.id } : undefined
}

/** False when the phone has no room for it. */
function saveChatBackground(
  store: KeyValueStore,
  conv: string,
  background: ChatBackground | undefined,
): boolean {
  if (background) return store.set(keyOf(conv), JSON.stringify(background))
  store.remove(keyOf(conv))
  return true
}

export function chatBackgroundStyle(background: ChatBackground | undefined): CSSProperties | undefined {
  // `JSON.stringify` puts the URL in quotes and escapes any quotes and backslashes in it, so it
  // can't end the CSS `url()` early.
  if (background?.kind === 'image') return { backgroundImage: `url(${JSON.stringify(background.url)})` }
  const preset = chatBackgroundPresets.find(({ id }) => id === background?.id)
  return preset && { backgroundImage: `linear-gradient(160deg, ${preset.from}, ${preset.to})` }
}

/** What lies behind the threads; a picture is read from the phone once. */
export class ChatBackgrounds {
  readonly #known = new Map<string, ChatBackground | undefined>()
  readonly #changed = new Listeners()
  /**
   * Has to stay below `#changed`, since fields are set in the order they are written and this one
   * reads it.
   */
  readonly subscribe = this.#changed.add

  constructor(private readonly store: KeyValueStore) {}

  of(conv: string): ChatBackground | undefined {
    // Asks `has` instead of testing the value, because undefined is a valid answer: a conversation
    // without a background isn't read from the store again.
    if (!this.#known.has(conv)) this.#known.set(conv, readChatBackground(this.store, conv))
    return this.#known.get(conv)
  }

  choose(conv: string, background: ChatBackground | undefined): boolean {
    // When the store refuses, the map and the listeners are left alone, so the screen goes on
    // showing what is really kept.
    if (!saveChatBackground(this.store, conv, background)) return false
    this.#known.set(conv, background)
    this.#changed.tell()
    return true
  }
}
