import type { InstalledApp } from '#platform/plugins/installedApps.ts'
import { sortByNameMatch } from '#shared/names/matchRank.ts'

/** Those whose name or package answers the search, the best first. */
export const searchInstalledApps = (apps: readonly InstalledApp[], query: string): readonly InstalledApp[] =>
  sortByNameMatch(
    apps.map((app) => ({ names: [app.label], literal: [app.packageName], app })),
    query,
  ).map(({ app }) => app)
