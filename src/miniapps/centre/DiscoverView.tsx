/*
 * Shows official tools and community apps under a strip of filter chips. The chosen filter is kept
 * in the centre, not here: a chip calls openTab, and the view is drawn again from the store. With
 * 'directory' both sections stand there, while 'community' hides the tools and 'officialTools'
 * hides the apps. Further pages of the directory are asked for through SectionStatus.
 */
import { Card } from '#ui/kit/Card.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Strip } from '#ui/kit/Strip.tsx'
import { useStore } from '#ui/useStore.ts'
import { useMiniAppText } from '../miniAppText.ts'
import { AppRow } from './AppRow.tsx'
import type { CentreFilter } from './Centre.ts'
import { FavoriteButton } from './FavoriteButton.tsx'
import type { CentreViewProps } from './HomeView.tsx'
import styles from './lists.module.css'
import { OfficialToolsSection } from './OfficialToolsSection.tsx'
import { SectionStatus } from './SectionStatus.tsx'

/** The whole directory. */
export function DiscoverView({ centre, tools, onOpen }: CentreViewProps) {
  const tr = useMiniAppText()
  // Only the filter is selected here; the rows come from the directory's own store below.
  const filter = useStore(centre, (view) => view.filter)
  const directory = useStore(centre.directory)
  // An aria-current of undefined leaves the attribute out, so just the chosen chip carries it.
  const chip = (id: CentreFilter, label: string) => (
    <Chip aria-current={id === filter || undefined} onClick={() => centre.openTab('discover', id)}>
      {label}
    </Chip>
  )
  return (
    <>
      <div className={styles.filters}>
        <Strip>
          {chip('directory', tr('全部小程序'))}
          {tools.length > 0 && chip('officialTools', tr('官方工具'))}
          {chip('community', tr('社区小程序'))}
        </Strip>
      </div>
      {filter !== 'community' && <OfficialToolsSection tools={tools} heading={tr('官方工具')} />}
      {filter !== 'officialTools' && (
        <Section title={tr('社区小程序')}>
          <Card>
            {directory.apps.map((app) => (
              <AppRow
                key={app.id}
                app={app}
                action={<FavoriteButton centre={centre} app={app} />}
                onOpen={onOpen}
              />
            ))}
            <SectionStatus
              centre={centre}
              lists={[directory]}
              empty={tr('没有找到匹配的小程序')}
              more={centre.directory.more}
            />
          </Card>
        </Section>
      )}
    </>
  )
}
