/*
 * Merges the search results of three lists, the directory, the user's own apps and their
 * favourites, into one card, with matching tools above. The lists are separate stores that the
 * centre searches; this view only removes repeats and puts them in order. One SectionStatus speaks
 * for all three, so loading, errors and the next page appear once.
 */
import { Card } from '#ui/kit/Card.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useStore } from '#ui/useStore.ts'
import { useMiniAppText } from '../miniAppText.ts'
import type { MiniAppListing } from '../records/listing.ts'
import { AppRow } from './AppRow.tsx'
import { CredentialsButton } from './CredentialsButton.tsx'
import { FavoriteButton } from './FavoriteButton.tsx'
import type { CentreViewProps } from './HomeView.tsx'
import { OfficialToolsSection } from './OfficialToolsSection.tsx'
import { findTools } from './officialTools.tsx'
import { SectionStatus } from './SectionStatus.tsx'

/**
 * Keeps the order of apps and drops those whose id is in any of the other lists. With Rain, Lamp
 * against Tea, Rain, only Lamp is left.
 */
const without = (apps: readonly MiniAppListing[], ...others: (readonly MiniAppListing[])[]) => {
  const known = new Set(others.flat().map(({ id }) => id))
  return apps.filter(({ id }) => !known.has(id))
}

/** What was found anywhere. Each app stands there once. */
export function SearchView({ centre, tools, onOpen }: CentreViewProps) {
  const tr = useMiniAppText()
  const query = useStore(centre, (view) => view.query)
  const directory = useStore(centre.directory)
  const authored = useStore(centre.authored)
  const favorites = useStore(centre.favorites)
  // Tools are matched here against the query, as they are not part of any of the lists. If one is
  // found, the card below doesn't say that nothing matched.
  const found = findTools(tools, query)
  // An app found in the directory gets this row even if the user made it, as the directory comes
  // first; the credentials button is left to authored apps that the directory didn't return.
  const favorite = (app: MiniAppListing) => (
    <AppRow key={app.id} app={app} action={<FavoriteButton centre={centre} app={app} />} onOpen={onOpen} />
  )
  return (
    <>
      <OfficialToolsSection tools={found} heading={tr('官方工具')} />
      <Section title={tr('搜索结果')}>
        <Card>
          {directory.apps.map(favorite)}
          {without(authored.apps, directory.apps).map((app) => (
            <AppRow
              key={app.id}
              app={app}
              action={<CredentialsButton centre={centre} app={app} />}
              onOpen={onOpen}
            />
          ))}
          {without(favorites.apps, directory.apps, authored.apps).map(favorite)}
          <SectionStatus
            centre={centre}
            lists={[directory, authored, favorites]}
            empty={found.length === 0 ? tr('没有找到匹配的小程序') : undefined}
            more={() => {
              // The button shows as soon as one list has a cursor, and then asks all three. They
              // run side by side, and nobody waits for them here.
              for (const list of [centre.directory, centre.authored, centre.favorites]) void list.more()
            }}
          />
        </Card>
      </Section>
    </>
  )
}
