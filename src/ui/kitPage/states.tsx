/*
 * Shows headers, long texts, loading placeholders and empty or failed states. The header samples
 * sit in small frames that scroll by themselves, so the change of a header can be tried without
 * moving the page. The frame's scroll event goes to `toggleCompactHeader`, which sets an attribute
 * on that frame; no React state is involved. The other samples are fixed.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { Translate } from '#shared/text/translate.ts'
import { EmptyState, ErrorState } from '../kit/EmptyState.tsx'
import { IconButton } from '../kit/IconButton.tsx'
import { PageHeader } from '../kit/PageHeader.tsx'
import { ConversationSkeleton } from '../kit/Skeleton.tsx'
import { Spinner } from '../kit/Spinner.tsx'
import { toggleCompactHeader } from '../kit/toggleCompactHeader.ts'
import { ViewSwitcher } from '../kit/ViewSwitcher.tsx'
import { SceneArt } from '../panes/scenes/SceneArt.tsx'
import { CollapsibleText, LongText } from '../texts/LongText.tsx'
import styles from './KitPage.module.css'

const nothing = () => {}

/**
 * The ids of the views in the switcher below; they type the state, so `setView` accepts no other
 * id.
 */
type View = 'chats' | 'contacts' | 'moments'

/**
 * The first two frames pass `event.currentTarget`, the frame itself, so each marks just its own
 * header: at 12 pixels scrolled it is still large, at 13 compact. The third has no scroll handler
 * and shows an ordinary header with a back button.
 */
export function Headers() {
  const tr = useTr()
  // Moves the mark in the switcher; the frame below it shows the same filler for all three views.
  const [view, setView] = useState<View>('chats')
  return (
    <div className={styles.stack}>
      <div className={styles.framed} onScroll={(event) => toggleCompactHeader(event.currentTarget)}>
        <PageHeader
          large
          title={tr('我的工作空间')}
          note="zhouyining · 5 台设备在线"
          actions={<IconButton icon="more" label={tr('更多')} />}
        />
        <p className={styles.filler}>向上滚动，页头变小</p>
      </div>
      <div className={styles.framed} onScroll={(event) => toggleCompactHeader(event.currentTarget)}>
        <PageHeader
          large
          views={
            <ViewSwitcher
              label={tr('聊天')}
              current={view}
              onChange={setView}
              views={[
                { id: 'chats', label: tr('会话') },
                { id: 'contacts', label: tr('通讯录'), count: 1 },
                { id: 'moments', label: tr('朋友圈') },
              ]}
            />
          }
          actions={<IconButton icon="plus" label={tr('添加')} />}
        />
        <p className={styles.filler} />
      </div>
      <div className={styles.framed}>
        <PageHeader
          title="结算页金额误差"
          note="web-checkout"
          onBack={nothing}
          actions={
            <>
              <IconButton icon="speaker" label={tr('朗读')} />
              <IconButton icon="more" label={tr('更多')} count={3} />
            </>
          }
        />
        <p className={styles.filler}>
          页面在玻璃下面滚动，页面在玻璃下面滚动，页面在玻璃下面滚动，页面在玻璃下面滚动
        </p>
      </div>
    </div>
  )
}

/**
 * One paragraph without line breaks, long through repetition alone. The collapsible sample below
 * is the opposite case: ten very short lines, so its height comes from the number of lines.
 */
const story = '上周三家店的客流和营业额都对完了，城西店周末要补两个人，另外两家够用。'.repeat(20)

/**
 * Gets `tr` from the page and hands it on, so it needs no hook of its own.
 */
export const LongTexts = ({ tr }: { tr: Translate }) => (
  <div className={styles.stack}>
    <div className={styles.bubble}>
      <LongText text={story} tr={tr} />
    </div>
    <div className={styles.bubble}>
      <CollapsibleText text={'一\n二\n三\n四\n五\n六\n七\n八\n九\n十'} tr={tr} />
    </div>
  </div>
)

/**
 * The spaces between the spinners are written as `{' '}`-like text on one line, which JSX keeps; a
 * line break there would drop them.
 */
export const Waiting = () => (
  <>
    <ConversationSkeleton />
    <ConversationSkeleton transcript />
    <Spinner /> <Spinner size={24} />
  </>
)

/**
 * The empty state offers an action and the error state a retry; both lead to the empty handler, so
 * the samples stay as they are when clicked.
 */
export function States() {
  const tr = useTr()
  return (
    <>
      <EmptyState
        scene="message"
        text="还没有会话 —— 点右上角 + 加个好友吧"
        action={{ label: tr('添加好友'), onClick: nothing }}
      />
      <ErrorState scene="code" message="电脑列表没有读到，请检查网络" onRetry={nothing} />
      <div className={styles.scenes}>
        <SceneArt scene="profile" />
        <SceneArt scene="colleague" />
      </div>
    </>
  )
}
