import { decoded } from '#shared/pendingRoutes.ts'

/** A place of the app as a notification names it. */
type NotificationRoute =
  /** The approvals that wait, or one of them. */
  | { tab: 'oa'; org?: string; approval?: string }
  /** A conversation, or "view:" and a view's name. */
  | { tab: 'im'; open: string }
  | { tab: 'workspace' | 'code'; host: string; session: string }

/** Everything after "im:" is the conversation, whose id may hold ":" itself. */
export function readNotificationRoute(route: string): NotificationRoute | undefined {
  if (route === 'im:contacts') return { tab: 'im', open: 'view:contacts' }
  if (route.startsWith('im:')) return { tab: 'im', open: route.slice('im:'.length) }
  const [tab, ...parts] = route.split(':')
  if (tab === 'oa')
    return { tab, ...(parts[0] && { org: parts[0] }), ...(parts[1] && { approval: parts[1] }) }
  if (tab !== 'workspace' && tab !== 'code') return undefined
  const [host, session] = parts.map(decoded)
  return host !== undefined && session ? { tab, host, session } : undefined
}

/** The computer that has to be known before the route can be opened. */
export const hostOfRoute = (route: string) => /^(?:workspace|code):([^:]*)/.exec(route)?.[1]
