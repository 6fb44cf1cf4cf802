/*
 * Shows the full list of recently used apps, with further pages on demand. Its rows have no action
 * button, only the way into the app. The link in the head goes through centre.back(), the same
 * path as the host's Back, so it undoes whatever the centre counts as opened last.
 */
import { Card } from '#ui/kit/Card.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useStore } from '#ui/useStore.ts'
import { useMiniAppText } from '../miniAppText.ts'
import { AppRow } from './AppRow.tsx'
import type { CentreViewProps } from './HomeView.tsx'
import { SectionLink } from './SectionLink.tsx'
import { SectionStatus } from './SectionStatus.tsx'

/** All apps that were used lately. */
export function RecentView({ centre, onOpen }: CentreViewProps) {
  const tr = useMiniAppText()
  const recent = useStore(centre.recent)
  return (
    <Section
      title={tr('最近使用')}
      note={<SectionLink label={tr('返回')} onClick={() => void centre.back()} />}
    >
      <Card>
        {recent.apps.map((app) => (
          <AppRow key={app.id} app={app} onOpen={onOpen} />
        ))}
        <SectionStatus
          centre={centre}
          lists={[recent]}
          empty={tr('没有找到匹配的小程序')}
          more={centre.recent.more}
        />
      </Card>
    </Section>
  )
}
