/*
 * Draws the browser's tabs as a strip with buttons to select, close and add, and keeps the active
 * one in view. It holds no list of its own: a click only sends an input through onDo, and the
 * strip changes when new `tabs` come in. Two questions shape the buttons: `knows` decides whether
 * closing and adding are drawn, `canDo` whether a button is enabled at the moment.
 */
import { useEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { Strip } from '#ui/kit/Strip.tsx'
import styles from './BrowserTabs.module.css'
import { type BrowserViewerInput, type BrowserViewerTab, emptyPage } from './viewerRecords.ts'

interface Props {
  tabs: readonly BrowserViewerTab[]
  canDo: (type: BrowserViewerInput['type']) => boolean
  /** Whether the browser knows it at all. */
  knows: (type: BrowserViewerInput['type']) => boolean
  onDo: (input: BrowserViewerInput) => void
}

/**
 * With 19 tabs one more can be added; from 20 on the plus button is disabled.
 */
const mostTabs = 20

export function BrowserTabs({ tabs, canDo, knows, onDo }: Props) {
  const tr = useTr()
  // Sits on the active tab only. React moves refs before it runs effects, so the effect below
  // finds the newly active tab here.
  const current = useRef<HTMLSpanElement>(null)
  const active = tabs.find(({ active }) => active)
  // Id and title in one string, so the effect runs on a switch and also when the active tab is
  // renamed, which can change its width. Other updates of `tabs` leave the scroll position alone.
  const shown = active && `${active.tabId} ${active.title}`
  useEffect(() => {
    if (shown) current.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [shown])
  return (
    <Strip role="tablist" aria-label={tr('浏览器标签')}>
      {tabs.map((tab) => (
        <span
          key={tab.tabId}
          ref={tab.active ? current : undefined}
          className={styles.tab}
          data-current={tab.active || undefined}
        >
          <button
            type="button"
            role="tab"
            aria-selected={tab.active}
            aria-busy={tab.loading || undefined}
            className={styles.name}
            disabled={!canDo('tab_select')}
            onClick={() => onDo({ type: 'tab_select', tabId: tab.tabId })}
          >
            {tab.loading && <Spinner size={12} />}
            <span className={styles.title}>
              {tab.title || tr(tab.url === emptyPage ? '新标签页' : '未命名网页')}
            </span>
          </button>
          {knows('tab_close') && (
            <button
              type="button"
              className={styles.close}
              aria-label={tr('关闭标签页')}
              title={tr('关闭标签页')}
              aria-description={tab.title || tab.url}
              data-once
              disabled={!canDo('tab_close')}
              onClick={() => onDo({ type: 'tab_close', tabId: tab.tabId })}
            >
              <Icon name="close" size={12} full />
            </button>
          )}
        </span>
      ))}
      {knows('tab_new') && (
        <span className={styles.add}>
          <IconButton
            icon="plus"
            label={tr('新建标签页')}
            data-once
            disabled={!canDo('tab_new') || tabs.length >= mostTabs}
            onClick={() => onDo({ type: 'tab_new' })}
          />
        </span>
      )}
    </Strip>
  )
}
