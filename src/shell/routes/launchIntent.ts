import type { LaunchIntent } from '#platform/plugins/backgroundService.ts'
import { queueIosPushRoute } from '#shared/pendingRoutes.ts'

interface Services {
  isCurrentRecipient(recipient: unknown): Promise<boolean>
  open(route: string): void
}

/** Opens the place of the notification that started the app, but never another account's. */
export async function openLaunchIntent({ route, recipient }: LaunchIntent, services: Services) {
  const waits = recipient === undefined ? /^(workspace|code):/ : /^(workspace|code|im):/
  if (waits.test(route)) queueIosPushRoute(route, recipient)
  else if (recipient === undefined || (await services.isCurrentRecipient(recipient))) services.open(route)
}
