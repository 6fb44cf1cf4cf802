import { isIos } from '#platform/native.ts'
import { listen } from '#shared/events.ts'

declare global {
  /** Set by the native shell when it scrolls the page out of the keyboard's way itself. */
  var __tovraNativeRootScrollManaged: boolean | undefined
  var __tovraIpadKeyboard: unknown
  interface Window {
    webkit?: { messageHandlers?: { tovraFormAccessory?: { postMessage(frameFocused: boolean): void } } }
  }
}

export interface IpadKeyboard {
  overlap: number
  visible: boolean
}

export const nativeScrollsRoot = () => globalThis.__tovraNativeRootScrollManaged === true

/** What the shell says of an iPad's keyboard, which may float and then covers nothing. */
export function readIpadKeyboard(): IpadKeyboard | undefined {
  if (!nativeScrollsRoot()) return
  const { overlap, visible } = (globalThis.__tovraIpadKeyboard ?? {}) as Partial<IpadKeyboard>
  if (typeof visible !== 'boolean' || !Number.isFinite(overlap) || overlap! < 0) return
  return { overlap: overlap!, visible }
}

export const subscribeIpadKeyboard = (listener: () => void) => listen('tovra:ipad-keyboard', () => listener())

export const readIpadKeyboardOverlap = () => readIpadKeyboard()?.overlap

/** Reports whether an embedded frame holds the focus, each time that changes. */
export function watchFrameFocus(report: (frameFocused: boolean) => void) {
  let reported: boolean | undefined
  let frame: Element | undefined
  const removals = new MutationObserver(() => {
    if (frame && !frame.isConnected) evaluate()
  })

  function evaluate() {
    const focused = document.activeElement
    const next = focused instanceof HTMLIFrameElement ? focused : undefined
    if (next !== frame) {
      removals.disconnect()
      if (next) removals.observe(document.body, { childList: true, subtree: true })
      frame = next
    }
    if ((frame !== undefined) === reported) return
    reported = frame !== undefined
    report(reported)
  }

  const ended = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  /** While a focus event is told, the document still names the element that had the focus before. */
  const evaluateTwice = () => {
    evaluate()
    clearTimeout(timer)
    timer = setTimeout(evaluate)
  }
  for (const name of ['focusin', 'focusout', 'focus', 'blur']) {
    window.addEventListener(name, evaluateTwice, { signal: ended.signal })
  }
  evaluate()
  return () => {
    ended.abort()
    clearTimeout(timer)
    removals.disconnect()
  }
}

/** Lets the iOS shell know when to show its own form bar for a frame inside the page. */
export const installIframeFocusBridge = () =>
  isIos
    ? watchFrameFocus((focused) => window.webkit?.messageHandlers?.tovraFormAccessory?.postMessage(focused))
    : () => {}
