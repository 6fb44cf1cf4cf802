/*
 * Lays out the start view: a few tools, recommended apps, recently used apps as tiles, and a way
 * to the directory. Recommended and recent are separate stores, so one can show its rows while the
 * other still loads or has failed. Sections without rows are left out, but a list that is loading
 * or broken still gets a card for its status. Links to fuller views go through the centre, which
 * owns the navigation.
 */
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useStore } from '#ui/useStore.ts'
import { useMiniAppText } from '../miniAppText.ts'
import type { MiniAppListing } from '../records/listing.ts'
import { AppRow } from './AppRow.tsx'
import type { Centre } from './Centre.ts'
import { FavoriteButton } from './FavoriteButton.tsx'
import styles from './lists.module.css'
import { MiniAppIcon } from './MiniAppIcon.tsx'
import { OfficialToolsSection } from './OfficialToolsSection.tsx'
import type { OfficialTool } from './officialTools.tsx'
import { SectionLink } from './SectionLink.tsx'
import { hasStatus, SectionStatus } from './SectionStatus.tsx'

/**
 * Shared by the views that MiniAppCenter picks from, so that it can render whichever is chosen
 * with the same props.
 */
export interface CentreViewProps {
  centre: Centre
  tools: readonly OfficialTool[]
  onOpen: (app: MiniAppListing) => void
}

/**
 * The home view shows extracts only; these limits cut the tools and the recent tiles.
 */
const mostTools = 3
const mostRecent = 2

export function HomeView({ centre, tools, onOpen }: CentreViewProps) {
  const tr = useMiniAppText()
  const recommended = useStore(centre.recommended)
  const recent = useStore(centre.recent)
  // Recommended apps are dropped before the cut, so they don't use up a tile. With Tea recommended
  // and Tea, Rain, Chess recent, the tiles are Rain and Chess.
  const tiles = recent.apps
    .filter((app) => !recommended.apps.some(({ id }) => id === app.id))
    .slice(0, mostRecent)
  // True if the relay has another page or if some loaded app got no tile. When the only recent app
  // is also recommended, there are no tiles, but 1 > 0 keeps the link to the full list.
  const hasMore = recent.cursor !== undefined || recent.apps.length > tiles.length
  return (
    <>
      <OfficialToolsSection
        tools={tools}
        heading={tr('官方工具')}
        limit={mostTools}
        all={tr('查看全部')}
        onAll={() => centre.openTab('discover', 'officialTools')}
      />
      {(recommended.apps.length > 0 || hasStatus([recommended])) && (
        <Section title={tr('实用推荐')}>
          <Card>
            {recommended.apps.map((app) => (
              <AppRow
                key={app.id}
                app={app}
                action={<FavoriteButton centre={centre} app={app} />}
                onOpen={onOpen}
              />
            ))}
            <SectionStatus centre={centre} lists={[recommended]} />
          </Card>
        </Section>
      )}
      {recent.apps.length > 0 && (
        <Section
          title={tr('最近使用')}
          note={hasMore && <SectionLink label={tr('查看全部')} leads onClick={centre.showAllRecent} />}
        >
          <div className={styles.tiles}>
            {tiles.map((app) => (
              <button key={app.id} type="button" className={styles.tile} onClick={() => onOpen(app)}>
                <MiniAppIcon listing={app} />
                <span className={styles.name}>{app.name}</span>
              </button>
            ))}
          </div>
        </Section>
      )}
      {hasStatus([recent]) && (
        <Section>
          <Card>
            <SectionStatus centre={centre} lists={[recent]} />
          </Card>
        </Section>
      )}
      <Section>
        <Card>
          <Row title={tr('浏览小程序')} onClick={() => centre.openTab('discover')} />
        </Card>
      </Section>
    </>
  )
}
