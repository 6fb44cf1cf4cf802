/*
 * Shows one knowledge base in four views and decides what going back means in each. Documents and
 * questions stay mounted and are merely hidden, so their uploads and half-written texts outlast a
 * change of view; the search test and the settings are mounted when opened and start afresh. The
 * open folder is kept here because both the header and the documents pane move it.
 */
import { type ReactNode, useContext, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { MenuButton } from '#ui/kit/Menu.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { PaneActiveContext, useBackHandler } from '#ui/layers/back.ts'
import { PaneShown } from '#ui/layers/PaneShown.tsx'
import { goToFolder, parentFolder, treeTop } from './documents/documentTree.ts'
import { KnowledgeDocumentsPane } from './documents/KnowledgeDocumentsPane.tsx'
import styles from './KnowledgeBasePage.module.css'
import { KnowledgeBaseSettings } from './KnowledgeBaseSettings.tsx'
import { KnowledgeQaPane } from './KnowledgeQaPane.tsx'
import { KnowledgeSearchTest } from './KnowledgeSearchTest.tsx'
import type { KnowledgeCommand } from './knowledgeBaseScope.ts'
import type { KnowledgeLibrary } from './knowledgeRecords.ts'

interface Props {
  call: KnowledgeCommand
  library: KnowledgeLibrary
  inboxDir: string
  computer: ReactNode
  /** The computer can be asked now. */
  isUsable: boolean
  /** Names what is being written on it. */
  draftId: (...place: string[]) => string
  /**
   * Handed to the settings and both panes. The name and the counts in the header and tabs come
   * from the library prop, so they change once the parent passes a new one.
   */
  onChanged: () => void
  /** May ask first. */
  onBack: () => void
  onDeleted: () => void
}

type View = 'documents' | 'qa' | 'test' | 'settings'

/** One knowledge base. What is being typed or sent in one of its views goes on while another is shown. */
export function KnowledgeBaseDetail(props: Props) {
  const { call, library, inboxDir, computer, isUsable, onChanged, onBack, onDeleted } = props
  const tr = useTr()
  const [view, setView] = useState<View>('documents')
  // Changing the view leaves this alone: whoever looks at the questions and returns finds the same
  // folder open.
  const [place, setPlace] = useState(treeTop)
  // These two are reached through the menu, and take the place of the tabs with a heading of their
  // own.
  const isAside = view === 'test' || view === 'settings'
  // An empty folder is the top of the tree, where back leaves the library instead of going up.
  const isInFolder = view === 'documents' && place.folder !== ''
  // One step at a time. From the settings opened inside a folder, the first step shows that
  // folder, the next its parent. From the questions it leaves at once, even if the hidden
  // documents stand in a folder.
  const goBack = () => {
    if (isAside) setView('documents')
    else if (isInFolder) setPlace(goToFolder(place, parentFolder(place.folder)))
    else onBack()
  }
  // Takes the same step as the header's button, and returns true whichever step it was.
  useBackHandler(() => {
    goBack()
    return true
  })
  const { id: kbId, name, docCount, qaCount } = library
  return (
    <div className={styles.page}>
      <PageHeader
        title={name}
        onBack={goBack}
        backLabel={isInFolder ? tr('上一级') : undefined}
        actions={
          <MenuButton
            icon="more"
            label={tr('更多操作')}
            items={[
              { label: tr('检索测试'), icon: 'search', onSelect: () => setView('test') },
              { label: tr('设置'), icon: 'settings', onSelect: () => setView('settings') },
            ]}
          />
        }
      />
      <div className={styles.content}>
        {computer}
        {!isAside && (
          <Segments<View>
            label={name}
            value={view}
            onChange={setView}
            options={[
              { value: 'documents', label: `${tr('文档')} ${docCount}` },
              { value: 'qa', label: `${tr('问答')} ${qaCount}` },
            ]}
          />
        )}
        {isAside && <h2 className={styles.title}>{view === 'test' ? tr('检索测试') : tr('设置')}</h2>}
        {view === 'test' && <KnowledgeSearchTest call={call} kbId={kbId} />}
        {view === 'settings' && (
          <KnowledgeBaseSettings call={call} library={library} onChanged={onChanged} onDeleted={onDeleted} />
        )}
        <Aside shown={view === 'qa'}>
          <KnowledgeQaPane
            call={call}
            kbId={kbId}
            isUsable={isUsable}
            draftId={(pairId = '') => props.draftId(kbId, pairId)}
            onChanged={onChanged}
          />
        </Aside>
      </div>
      <Aside shown={view === 'documents'}>
        <KnowledgeDocumentsPane
          call={call}
          kbId={kbId}
          inboxDir={inboxDir}
          isUsable={isUsable}
          place={place}
          onPlace={setPlace}
          onChanged={onChanged}
        />
      </Aside>
    </div>
  )
}

/** Stays as it is while it isn't shown. */
function Aside({ shown, children }: { shown: boolean; children: ReactNode }) {
  // A pane counts as shown when its own view is chosen and the pane around the page is active too.
  // With the view alone, the chosen one would pass for shown while the whole page is covered.
  const isPaneShown = useContext(PaneActiveContext)
  return (
    <PaneShown value={isPaneShown && shown}>
      <div className={styles.view} hidden={!shown}>
        {children}
      </div>
    </PaneShown>
  )
}
