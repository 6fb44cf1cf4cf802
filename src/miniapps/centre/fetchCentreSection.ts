import type { MiniAppListing, MiniAppPage } from '../records/listing.ts'
import type { MiniAppClient, MiniAppScope } from '../server/MiniAppClient.ts'

/** The lists of the centre; what is kept of each goes by the same name. */
export type CentreKind = MiniAppScope | 'recent' | 'recommendations'

export type ListClient = Pick<MiniAppClient, 'get' | 'list' | 'recent'>

/** Tools that are recommended to everybody, each with the version that was looked at. There are none yet. */
export const recommendedMiniApps: ReadonlyMap<string, string> = new Map()

const mostRecommended = 3

/** The first row of each app. */
export function dedupeMiniAppsById(apps: readonly MiniAppListing[]): readonly MiniAppListing[] {
  const byId = new Map<string, MiniAppListing>()
  for (const app of apps) if (!byId.has(app.id)) byId.set(app.id, app)
  return byId.size === apps.length ? apps : [...byId.values()]
}

/** An app that has changed since somebody looked at it is no longer recommended. */
const pickRecommendedApps = (apps: readonly MiniAppListing[], pinned = recommendedMiniApps) =>
  dedupeMiniAppsById(
    apps.filter(
      ({ id, available, versionId }) => available && versionId !== undefined && versionId === pinned.get(id),
    ),
  ).slice(0, mostRecommended)

/** One page of a list. */
export async function fetchCentreSection(
  client: ListClient,
  kind: CentreKind,
  query: string,
  signal: AbortSignal,
  cursor?: string,
): Promise<MiniAppPage> {
  if (kind === 'recent') return client.recent(cursor, signal)
  if (kind === 'recommendations') return fetchRecommended(client, signal)
  return client.list(kind, query, cursor, signal)
}

/** One that can't be had takes none of the others away. */
export async function fetchRecommended(
  client: Pick<ListClient, 'get'>,
  signal: AbortSignal,
  pinned = recommendedMiniApps,
): Promise<MiniAppPage> {
  const answers = await Promise.allSettled([...pinned.keys()].map((id) => client.get(id, signal)))
  const apps = answers.flatMap((answer) => (answer.status === 'fulfilled' ? [answer.value] : []))
  const failed = answers.find((answer) => answer.status === 'rejected')
  if (failed && apps.length === 0) throw failed.reason
  return { apps: [...pickRecommendedApps(apps, pinned)] }
}
