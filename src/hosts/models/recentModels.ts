import { useSyncExternalStore } from 'react'
import { type KeyValueStore, keyValue, watchKeyValue } from '#platform/keyValue.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { hostScopeKey } from '#shared/hosts/hostScope.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import { parseJson } from '#shared/json.ts'
import { addRecentPick, normalizeRecentPicks, type RecentModelPick } from '#shared/models/recentPicks.ts'
import type { ModelCard } from './modelCards.ts'

/** Where the models are kept that were chosen lately for a computer; nothing unless it can be reached now. */
export function recentModelsKey(ctl: MultiNodeController, host: string | undefined, world: World) {
  const { account, status, boundCloudCurrent } = ctl
  if (!account || !host || status !== 'online' || !boundCloudCurrent || !isOnline(ctl, host)) return
  const scope = hostScopeKey(ctl, host, world)
  return scope && `tovra.recentModels.${JSON.stringify([account, scope])}`
}

function isOnline({ hosts, moduleHosts, boundCloud, cloudAssistTargets }: MultiNodeController, host: string) {
  const row = [...hosts, ...moduleHosts].find(({ device }) => device === host)
  if (row) return row.online
  return [boundCloud, ...cloudAssistTargets].some((identity) => identity?.hostDeviceId === host)
}

/** Which model a card stands for, and which way to it. */
function recentPickIdOf({ key, id = key, offering }: ModelCard): RecentModelPick {
  return { modelKey: offering ? `family:${offering.modelKey}` : `pool:${id}`, poolKey: id }
}

export const cardOfPick = (cards: readonly ModelCard[], pick: RecentModelPick) =>
  cards.find((card) => {
    const { modelKey, poolKey } = recentPickIdOf(card)
    return modelKey === pick.modelKey && poolKey === pick.poolKey
  })

const changeEvent = 'tovra-recent-models'

const readPicks = (stored: string | undefined) => normalizeRecentPicks(parseJson(stored ?? ''))

function subscribe(listener: () => void) {
  window.addEventListener(changeEvent, listener)
  const unwatch = watchKeyValue(listener)
  return () => {
    window.removeEventListener(changeEvent, listener)
    unwatch()
  }
}

/** The models that were chosen lately, newest first. */
export function useRecentPicks(scope: string | undefined) {
  const stored = useSyncExternalStore(subscribe, () => (scope ? keyValue.get(scope) : undefined))
  return readPicks(stored)
}

let lastTime = 0

const microseconds = () => Math.floor((performance.timeOrigin + performance.now()) * 1000)

/** The time of a choice, later than that of every other: to be taken when the user makes it. */
export function nextRecentPickTime(scope: string, store: KeyValueStore = keyValue, now = microseconds) {
  const known = readPicks(store.get(scope)).map(({ selectedAt = 0 }) => selectedAt + 1)
  lastTime = Math.max(now(), lastTime + 1, ...known)
  return lastTime
}

/** Remembers a choice that took effect. Where that fails nobody misses more than a shortcut. */
export async function recordRecentPick(
  scope: string,
  card: ModelCard,
  selectedAt: number,
  store: KeyValueStore = keyValue,
) {
  const write = () => {
    const before = store.get(scope)
    const after = JSON.stringify(addRecentPick(readPicks(before), { ...recentPickIdOf(card), selectedAt }))
    if (after === before) return
    store.set(scope, after)
    globalThis.dispatchEvent?.(new Event(changeEvent))
  }
  // Another window of the app may write the same list.
  const locks = globalThis.navigator?.locks as LockManager | undefined
  await (locks ? locks.request(scope, write).catch(() => {}) : write())
}
