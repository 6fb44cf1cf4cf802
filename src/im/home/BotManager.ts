/*
 * Hands onDemand a dynamic import, so the bot manager's module loads separately.
 */
import { onDemand } from '#ui/onDemand.tsx'

export const BotManager = onDemand(async () => (await import('../bots/BotManager.tsx')).BotManager)
