import type { TestMessage } from './testWriter.ts'

/** What happens to the relay's sockets, by the name of the sandbox's order. */
export const linkTroubles = ['cut', 'silence', 'deafness', 'delay'] as const
/** What happens to all other requests: they never leave, their answers get lost, or everything takes long. */
const networkTroubles = ['noNetwork', 'lostReplies', 'slowNetwork'] as const
export type NetworkTrouble = (typeof networkTroubles)[number]
export type Trouble = NetworkTrouble | (typeof linkTroubles)[number]

const troubles: readonly Trouble[] = [...linkTroubles, ...networkTroubles]

export interface TroubledWindow {
  /** False when it is still in the composer. */
  send(message: TestMessage): Promise<boolean>
  again(message: TestMessage): Promise<boolean>
  /** The same after the app started anew in the middle of it. */
  resume(message: TestMessage): Promise<boolean>
  retryFailed(): Promise<unknown>
  /** Deletes it, if it isn't sent yet. */
  discard?(message: TestMessage): Promise<boolean>
  /** The messages that don't show as sent. */
  unsent(): readonly number[] | Promise<readonly number[]>
  /** Starts the app anew, whatever it is doing. */
  reload(): Promise<unknown>
}

interface TroubledPhone {
  /** All have the same account open. */
  windows: readonly TroubledWindow[]
  disturb(trouble: Trouble, ms: number): Promise<unknown>
  /** The answer is what was unsent until then, and is dropped. */
  signOutAndIn?(): Promise<readonly number[]>
}

/** Random numbers below 1, the same for the same seed. */
export function seededRandom(seed: number) {
  let state = seed
  return () => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0
    return state / 2 ** 32
  }
}

/** With more than these on their way somebody waits before writing on. */
const mostUnsent = 20

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** Sends messages to several chats while everything goes wrong that can; the answer is what was dropped on purpose. */
export async function writeThroughTrouble(
  { disturb, signOutAndIn, windows }: TroubledPhone,
  convs: readonly string[],
  numbers: readonly number[],
  seed: number,
): Promise<ReadonlySet<number>> {
  const random = seededRandom(seed)
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
  const dropped = new Set<number>()
  for (const number of numbers) {
    const kind = oneOf(['text', 'text', 'text', 'photo', 'voice'] as const)
    const message: TestMessage = { number, kind, conv: oneOf(convs) }
    const window = oneOf(windows)
    if (random() < 0.12) await disturb(oneOf(troubles), 100 + random() * 1500)
    if (random() < 0.03) {
      void window.send(message).catch(() => {})
      await pause(random() * 40)
      await window.reload()
      while (!(await window.resume(message))) await pause(100)
    } else {
      let isSent = await window.send(message)
      while (!isSent) {
        await pause(100)
        isSent = await window.again(message)
      }
    }
    if (window.discard && random() < 0.08) {
      await pause(random() * 500)
      if (await window.discard(message)) dropped.add(number)
    }
    if (random() < 0.1) for (const each of windows) await each.retryFailed()
    while ((await window.unsent()).length > mostUnsent) {
      await pause(200)
      await window.retryFailed()
    }
    if (signOutAndIn && random() < 0.005) for (const lost of await signOutAndIn()) dropped.add(lost)
  }
  return dropped
}
