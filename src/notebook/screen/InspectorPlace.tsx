/*
 * Puts the same inspector content into one of three frames, chosen by the layout and the window's
 * width. The wide layout adds a header with tabs and either docks the panel or lays it over the
 * note as a drawer. The narrow layout uses a sheet, where the menu is the way from one tab to
 * another. The parent holds the current tab and closes the inspector, so the frames only call
 * back.
 */
import { type ReactNode, useRef } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { useBackHandler } from '#ui/layers/back.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { useDialog } from '#ui/layers/useDialog.ts'
import { useWideLayout } from '#ui/panes/wideLayout.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useWindowSize } from '#ui/theme/safeArea.ts'
import { NoteInspector } from '../inspector/NoteInspector.tsx'
import { type NotebookTranslate, useNotebookTr } from '../notebookTr.ts'
import styles from './InspectorPlace.module.css'
import type { InspectorTab, NoteInspectorProps } from './places.ts'

/**
 * The tab picks its title from the object, so a new InspectorTab needs an entry here.
 */
const titleOf = (tab: InspectorTab, tr: NotebookTranslate) =>
  ({
    menu: tr('笔记操作'),
    outline: tr('大纲目录'),
    links: tr('双向链接与图谱'),
    history: tr('历史版本', 'Revision history'),
    lock: tr('加密与锁定'),
  })[tab]

/** What there is to know about a note: beside it, over its end, or on a phone in a sheet. */
export function InspectorPlace(props: NoteInspectorProps) {
  const tr = useNotebookTr()
  const { tab, onTab, onClose } = props
  const { width } = useWindowSize()
  const isWide = useWideLayout()
  const title = titleOf(tab, tr)
  const content = <NoteInspector {...props} />
  if (isWide) {
    const panel = (
      <Panel title={title} tab={tab} onTab={onTab} onClose={onClose}>
        {content}
      </Panel>
    )
    // At 979 pixels the panel is a drawer, at 980 it is docked. These are different components, so
    // crossing the limit mounts the content anew and loses any state held inside it.
    return width >= 980 ? (
      <Docked onClose={onClose}>{panel}</Docked>
    ) : (
      <Drawer onClose={onClose}>{panel}</Drawer>
    )
  }
  // In the menu itself this is false, and the sheet gets no button leading back.
  const toMenu = tab !== 'menu' && (
    <span className={styles.toMenu}>
      <IconButton icon="chevronLeft" label={tr('返回菜单')} onClick={() => onTab('menu')} />
    </span>
  )
  return (
    <Sheet title={title} leading={toMenu} close={onClose} closeLabel={tr('关闭面板')}>
      {content}
    </Sheet>
  )
}

type PanelProps = Pick<NoteInspectorProps, 'tab' | 'onTab' | 'onClose'> & {
  title: string
  children: ReactNode
}

function Panel({ title, tab, onTab, onClose, children }: PanelProps) {
  const tr = useNotebookTr()
  // The menu is not among the tabs; while it is the current one in the wide layout, none of them
  // is selected.
  const tabs: readonly [InspectorTab, IconName, string][] = [
    ['outline', 'outline', tr('目录', 'Outline')],
    ['links', 'link', tr('双链', 'Links')],
    ['history', 'history', tr('历史', 'History')],
    ['lock', 'lock', tr('加密', 'Lock')],
  ]
  return (
    <>
      <header className={styles.head}>
        <h2>{title}</h2>
        <IconButton icon="close" label={tr('关闭面板')} onClick={onClose} />
      </header>
      <div role="tablist" className={styles.tabs}>
        {tabs.map(([name, icon, label]) => (
          <button
            key={name}
            type="button"
            role="tab"
            aria-selected={tab === name}
            onClick={() => onTab(name)}
          >
            <Icon name={icon} size={18} full />
            {label}
          </button>
        ))}
      </div>
      <div className={styles.content}>{children}</div>
    </>
  )
}

interface FrameProps {
  onClose: Close
  children: ReactNode
}

function Docked({ onClose, children }: FrameProps) {
  const label = useNotebookTr()('笔记详情面板')
  // A docked panel is no modal dialog, so it registers for the back action itself; the drawer
  // hands its onClose to useDialog instead.
  useBackHandler(() => {
    onClose()
    return true
  })
  return (
    <aside className={styles.docked} aria-label={label}>
      {children}
    </aside>
  )
}

function Drawer({ onClose, children }: FrameProps) {
  const label = useNotebookTr()('笔记详情面板')
  const drawer = useRef<HTMLDivElement>(null)
  useDialog(drawer, onClose, { kind: 'column' })
  // The shade closes on a click but is kept from the keyboard and from screen readers, which have
  // the labelled close button in the panel. The negative tabIndex on the dialog lets scripts focus
  // it without making it a tab stop.
  return (
    <div className={styles.over}>
      <button type="button" tabIndex={-1} aria-hidden="true" className={styles.shade} onClick={onClose} />
      <div
        ref={drawer}
        role="dialog"
        aria-modal="true"
        aria-label={label}
        tabIndex={-1}
        className={styles.drawer}
      >
        {children}
      </div>
    </div>
  )
}
