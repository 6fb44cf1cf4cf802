import { useTr } from '#i18n/locale.ts'
import { useNewerRelease } from '#me/update/appUpdateFor.ts'
import { useOaOrgs } from '#people/organisations/useOaOrgs.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { AttentionBadge } from '#ui/attention/AttentionBadge.tsx'

/** What waits for the user outside the chats: at assistants and in organisations. */
export function MeTabBadge({ ctl }: { ctl: MultiNodeController }) {
  const tr = useTr()
  const { count, dot } = useOaOrgs(ctl)
  const newerApp = useNewerRelease(ctl)
  return <AttentionBadge otherCount={count} news={dot ? tr('待处理') : newerApp && tr('发现新版本')} />
}
