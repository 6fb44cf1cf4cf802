import { validateMiniAppShare } from '#shared/miniapps/share.ts'
import { clipShareDescription, clipShareTitle } from '#shared/miniapps/shareTexts.ts'
import { MiniAppShareCard } from './MiniAppShareCard.tsx'

/** A small app that a tool has named in its result; nothing when that isn't one. */
export function ToolMiniAppCard({ details }: { details: Record<string, unknown> }) {
  const { appId, params } = details
  const title = clipShareTitle(details.title)
  const description = clipShareDescription(details.description)
  const share = validateMiniAppShare({
    appId,
    ...(title && { title }),
    ...(description && { description }),
    ...(params !== undefined && { params }),
  })
  return share.ok && <MiniAppShareCard share={share.value} />
}
