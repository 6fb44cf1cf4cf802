/*
 * Keeps the chosen text size of chats, stores it on the device and writes it to a CSS variable on
 * the root element. A single FontScale serves the whole app, and useFontScale gives components the
 * current id together with the function to change it.
 */
import { useSyncExternalStore } from 'react'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { Listeners } from '#shared/Listeners.ts'

/** Sizes of the texts in chats; the labels are translated when they are drawn. */
export const fontScaleSteps = [
  { id: 'xs', label: '最小', scale: 0.85 },
  { id: 's', label: '小', scale: 0.92 },
  { id: 'm', label: '标准', scale: 1 },
  { id: 'l', label: '大', scale: 1.15 },
  { id: 'xl', label: '特大', scale: 1.3 },
  { id: 'xxl', label: '超大', scale: 1.6 },
  { id: '2x', label: '2 倍', scale: 2 },
  { id: '2.4x', label: '2.4 倍', scale: 2.4 },
] as const

type FontScaleStep = (typeof fontScaleSteps)[number]

const storageKey = 'tovra.fontScale'
/**
 * Taken by position, so a step added before 'm' has to move this index too.
 */
const usual = fontScaleSteps[2]

export const fontScaleIndex = (id: string | undefined) => {
  const at = fontScaleSteps.findIndex((step) => step.id === id)
  return at >= 0 ? at : fontScaleSteps.indexOf(usual)
}

/**
 * An index outside the table gives the usual size, so callers needn't check the range.
 */
export const fontScaleStep = (index: number): FontScaleStep => fontScaleSteps[index] ?? usual

/** The chosen size, which the stylesheets read from the page's root. */
export class FontScale {
  #step: FontScaleStep
  readonly #listeners = new Listeners()

  constructor(
    private readonly store: KeyValueStore,
    private readonly apply: (scale: number) => void,
  ) {
    this.#step = fontScaleStep(fontScaleIndex(store.get(storageKey)))
    apply(this.#step.scale)
  }

  /**
   * Returns the same object from the table until another size is chosen, as useSyncExternalStore
   * needs a stable snapshot.
   */
  snapshot = () => this.#step

  /**
   * Reads #listeners while the fields are set up, so that field has to be declared above.
   */
  subscribe = this.#listeners.add

  choose = (id: FontScaleStep['id']) => {
    // The step changes before the listeners are told, because they read it through snapshot.
    this.#step = fontScaleStep(fontScaleIndex(id))
    this.store.set(storageKey, id)
    this.apply(this.#step.scale)
    this.#listeners.tell()
  }
}

/**
 * Without a document, as outside a browser, applying does nothing and the module still loads.
 */
const fontScale = new FontScale(keyValue, (scale) =>
  globalThis.document?.documentElement.style.setProperty('--im-font-scale', String(scale)),
)

export const useFontScale = () =>
  [useSyncExternalStore(fontScale.subscribe, fontScale.snapshot).id, fontScale.choose] as const
