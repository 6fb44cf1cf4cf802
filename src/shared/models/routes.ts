/*
 * Gathers routes by model and picks for each group the route to use first and the cheapest one.
 */
import type { ModelOffering } from './offerings.ts'

/** One way to a model: a provider's pool with its price. */
interface ModelRoute {
  key: string
  offering?: ModelOffering
  creditsPerToken?: number
}

interface ModelRouteGroup<Route extends ModelRoute = ModelRoute> {
  primary: Route
  routes: Route[]
  cheapest?: Route
}

/**
 * The prefixes keep a pool whose key equals a model key out of that model's group.
 */
const groupKey = ({ key, offering }: ModelRoute) => (offering ? `model:${offering.modelKey}` : `pool:${key}`)

/**
 * Zero is a price; negative, NaN or missing means none.
 */
const hasPrice = <Route extends ModelRoute>(route: Route): route is Route & { creditsPerToken: number } =>
  Number.isFinite(route.creditsPerToken) && Number(route.creditsPerToken) >= 0

/** Brings the routes of one model together, in the order in which the models appear. */
export function groupModelRoutes<Route extends ModelRoute>(
  routes: readonly Route[],
  preferredKey?: string,
): ModelRouteGroup<Route>[] {
  const groups = new Map<string, Route[]>()
  for (const route of routes) groups.set(groupKey(route), [...(groups.get(groupKey(route)) ?? []), route])

  const isPreferred = ({ key }: Route) => key === preferredKey
  return [...groups.values()].map((group) => {
    const priced = group.filter(hasPrice)
    // Without priced routes this is Infinity, atLowest stays empty and cheapest is undefined.
    const lowest = Math.min(...priced.map((route) => route.creditsPerToken))
    const atLowest = priced.filter((route) => route.creditsPerToken === lowest)
    const cheapest = atLowest.find(isPreferred) ?? atLowest[0]
    // A preferred route wins even if it costs more. Groups are never empty, so the first route
    // exists.
    const primary = group.find(isPreferred) ?? cheapest ?? group[0]!
    return { primary, routes: group, ...(cheapest && { cheapest }) }
  })
}
