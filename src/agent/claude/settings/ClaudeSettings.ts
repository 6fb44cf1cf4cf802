/*
 * Keeps the model, effort and Ultracode choice for each computer in a key-value store and
 * publishes them as a Store. The constructor reads what is saved; each choice is written first and
 * then announced through change.
 */
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { Store } from '#shared/Store.ts'
import { type ClaudeEffort, type ClaudeRuntime, readClaudeEffort } from '../claudeSession.ts'

/**
 * The model for "mac" lies under "tovra.claude.model.mac"; an empty device shares the name "host".
 * The pattern in forgetClaudeSettings must match this form.
 */
const keyOf = (name: 'model' | 'effort' | 'ultracode', device: string) =>
  `tovra.claude.${name}.${device || 'host'}`

/**
 * Clears the choices of all computers from the default store. Instances that already exist keep
 * their current snapshot.
 */
export function forgetClaudeSettings() {
  const isSetting = (key: string) => /^tovra\.claude\.(?:model|effort|ultracode)\./.test(key)
  for (const key of keyValue.keys().filter(isSetting)) keyValue.remove(key)
}

function read(store: KeyValueStore, device: string): ClaudeRuntime {
  return {
    model: store.get(keyOf('model', device)) || undefined,
    effort: readClaudeEffort(store.get(keyOf('effort', device))),
    ultracode: store.get(keyOf('ultracode', device)) === 'true',
  }
}

/** With what the next new session on a computer works. The choice stays for the ones after it. */
export class ClaudeSettings extends Store<ClaudeRuntime> {
  constructor(
    private readonly device: string,
    private readonly store: KeyValueStore = keyValue,
  ) {
    // A plain function does the reading because "this" can't be used before super returns.
    super(read(store, device))
  }

  /** Without an id the desktop app chooses. */
  chooseModel = (model?: string) => {
    const key = keyOf('model', this.device)
    if (model) this.store.set(key, model)
    else this.store.remove(key)
    this.change({ model })
  }

  chooseEffort = (effort: ClaudeEffort) => this.#work(effort, false)

  /**
   * The flag alone isn't enough: the effort is saved with it, so both keys always change together.
   */
  chooseUltracode = () => this.#work('xhigh', true)

  #work(effort: ClaudeEffort, ultracode: boolean) {
    this.store.set(keyOf('effort', this.device), effort)
    this.store.set(keyOf('ultracode', this.device), String(ultracode))
    this.change({ effort, ultracode })
  }
}
