/*
 * Puts together the mini app screen: header, search field, tabs, the current view, and the
 * credentials sheet on top. The centre passed in holds the state that outlives the screen, such as
 * the tab, the search and the scroll positions, and the components here draw it and report back to
 * it. MiniAppCenter tells the centre that it is visible and chooses between an open tool and
 * Lists. Lists asks shownIn which view belongs to the present state and renders it with common
 * props. Views call the centre to navigate, while opening an app goes out through onOpen.
 */
import { useEffect, useLayoutEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { FloorGrip, useFloorRest } from '#ui/floor/FloorGrip.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { toggleCompactHeader } from '#ui/kit/toggleCompactHeader.ts'
import { Opened } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import type { Interpreter } from '#voice/interpret/Interpreter.ts'
import { InterpreterScreen } from '#voice/interpret/screen/InterpreterScreen.tsx'
import { useMiniAppText } from '../miniAppText.ts'
import type { MiniAppListing } from '../records/listing.ts'
import { type Centre, type CentreTab, shownIn } from './Centre.ts'
import { centreErrorText } from './centreErrorText.ts'
import { DeveloperCredentialsDialog } from './DeveloperCredentialsDialog.tsx'
import { DiscoverView } from './DiscoverView.tsx'
import { HomeView } from './HomeView.tsx'
import { MineView } from './MineView.tsx'
import styles from './MiniAppCenter.module.css'
import { interpreterTool } from './officialTools.tsx'
import { RecentView } from './RecentView.tsx'
import { SearchView } from './SearchView.tsx'

interface MiniAppCenterProps {
  /** One for each account, which outlives this screen. Its `back()` is to be asked when somebody wants to go back. */
  centre: Centre
  /** With it the app's own interpreter is among the tools. */
  interpreter?: Interpreter | undefined
  /** It is being pulled into sight, and can't be used yet. */
  preview?: boolean
  onOpen: (app: MiniAppListing) => void
  onClose: () => void
}

/** Here small apps are found and opened. */
export function MiniAppCenter(props: MiniAppCenterProps) {
  const { centre, interpreter, preview = false } = props
  const tr = useTr()
  const tool = useStore(centre, (view) => view.tool)
  // show() returns the function that hides the centre again, and React runs it on unmount and
  // before the next show(). A preview that becomes the real screen is thus hidden first and then
  // shown with false.
  useLayoutEffect(() => centre.show(preview), [centre, preview])
  // Gives the focus back when a tool closes. The cleanup runs after the lists have been drawn
  // again, finds the row by the data-tool mark that OfficialToolsSection sets, and focuses the
  // button around it. If the row isn't there, nothing happens.
  useEffect(() => {
    if (!tool) return
    return () => document.querySelector(`[data-tool="${tool}"]`)?.closest('button')?.focus()
  }, [tool])
  // A tool that is open without an interpreter to run it falls back to the lists.
  return tool === 'interpreter' && interpreter ? (
    <InterpreterScreen interpreter={interpreter} closeLabel={tr('返回小程序')} onClose={centre.closeTool} />
  ) : (
    <Lists {...props} />
  )
}

const longestSearch = 120
/**
 * The keys are the names that shownIn returns, so a new view needs an entry here.
 */
const views = {
  home: HomeView,
  recent: RecentView,
  mine: MineView,
  discover: DiscoverView,
  search: SearchView,
}

/**
 * It is unmounted while the interpreter is open, so whatever must survive that has to live in the
 * centre.
 */
function Lists({ centre, interpreter, onOpen, onClose }: MiniAppCenterProps) {
  const tr = useMiniAppText()
  const page = useRef<HTMLDivElement>(null)
  const rest = useFloorRest()
  const view = useStore(centre)
  // The field shows text, but query decides about the tabs: while there is one, the value is ''
  // and no tab is marked. The same '' is kept from reaching openTab.
  const { failure, filter, query, tab, text } = view
  const shown = shownIn(view)
  // The key under which a scroll position is kept, for example 'home directory'. The filter is
  // part of it, so each filter of the discover view has its own position.
  const place = `${shown} ${filter}`
  // Done before painting, so a changed view doesn't first flash at the position of the former one.
  // The ref is already set when layout effects run.
  useLayoutEffect(() => {
    page.current!.scrollTop = centre.topOf(place)
  }, [centre, place])

  const View = views[shown]
  // Without an interpreter the list is empty, and the views leave out the tools section and its
  // chip.
  const tools = interpreter ? [interpreterTool(tr, () => centre.openTool('interpreter'))] : []
  return (
    <div
      ref={page}
      className={styles.page}
      onScroll={({ currentTarget }) => {
        // Each scroll event serves two ends: the header may change its size, and the centre
        // remembers the position under the place that is drawn now.
        toggleCompactHeader(currentTarget)
        centre.scrolled(place, currentTarget.scrollTop)
      }}
    >
      <PageHeader
        large
        title={tr('小程序')}
        actions={<IconButton icon="close" label={tr('关闭')} onClick={onClose} />}
      />
      <div className={styles.content}>
        <SearchField
          value={text}
          onChange={centre.type}
          onApply={centre.search}
          placeholder={tr('搜索小程序')}
          clearLabel={tr('取消')}
          maxLength={longestSearch}
        />
        <div className={styles.tabs}>
          <Segments<CentreTab | ''>
            label={tr('小程序')}
            value={query ? '' : tab}
            onChange={(chosen) => chosen && centre.openTab(chosen)}
            options={[
              { value: 'home', label: tr('首页') },
              { value: 'mine', label: tr('我的') },
              { value: 'discover', label: tr('发现') },
            ]}
          />
        </div>
        {failure !== undefined && (
          <div className={styles.failure}>
            <Notice tone="danger">
              <span>{tr(centreErrorText(failure))}</span>
              <Button size="small" onClick={() => void centre.refresh()}>
                {tr('重试')}
              </Button>
            </Notice>
          </div>
        )}
        <div ref={rest}>
          <View centre={centre} tools={tools} onOpen={onOpen} />
        </div>
      </div>
      <div className={styles.foot}>
        <FloorGrip />
      </div>
      <Opened over={centre.credentials}>
        {(app, close) => <DeveloperCredentialsDialog appSecret={centre.secretOf(app)} onClose={close} />}
      </Opened>
    </div>
  )
}
