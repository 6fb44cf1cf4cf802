/*
 * Lays out the tab's scrolling list: header with the node switch, account card, services,
 * settings, and a footer. The work group and the tools are built here by hooks from the same
 * `ctl`, `onOpen` and `over`, then handed to `MeServices`, which only draws them. Every page
 * opened from here goes up through `onOpen`, and `over` comes down again so that the matching row
 * can be marked. The row for version and updates exists on Android alone.
 */
import { useRef } from 'react'
import { RelayNodeSwitch } from '#hosts/manage/RelayNodeSwitch.tsx'
import { useTr } from '#i18n/locale.ts'
import { isAndroid } from '#platform/native.ts'
import { useMiniAppPullDown } from '#ui/floor/useMiniAppPullDown.ts'
import { Card } from '#ui/kit/Card.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { toggleCompactHeader } from '#ui/kit/toggleCompactHeader.ts'
import type { MePageProps } from '../pages.ts'
import { VersionValue } from '../update/VersionValue.tsx'
import { MeAccountCard } from './MeAccountCard.tsx'
import styles from './MeHome.module.css'
import { MeServices } from './MeServices.tsx'
import { useTools, useWorkGroup } from './services.tsx'

interface Props extends Omit<MePageProps, 'onBack'> {
  /** Whether all that is under way with assistants may end. */
  mayEnd: () => Promise<boolean>
}

/** The tab's own list: the account at a glance, and the ways to everything else. */
export function MeHome({ ctl, onOpen, over, mayEnd }: Props) {
  const tr = useTr()
  // Both hooks subscribe to the controller and must run on each render in the same order, so they
  // stay up here, outside any condition. The group gets its `hint` only when it is passed on
  // below, which leaves the hook's result usable without one.
  const work = useWorkGroup({ ctl, onOpen, over })
  const tools = useTools({ ctl, onOpen, over })
  // Points at the element that scrolls. The pull-down gesture needs this same element, and its
  // scroll events drive the compact header, so the ref and `onScroll` belong on one node.
  const list = useRef<HTMLDivElement>(null)
  useMiniAppPullDown(list)
  return (
    <div ref={list} className={styles.list} onScroll={(event) => toggleCompactHeader(event.currentTarget)}>
      <PageHeader large title={tr('我的')} actions={<RelayNodeSwitch ctl={ctl} mayEnd={mayEnd} />} />
      <Section>
        <MeAccountCard ctl={ctl} onOpen={onOpen} over={over} />
      </Section>
      <MeServices workGroups={[{ ...work, hint: tr('需要时处理') }]} tools={tools} over={over} />
      <Section title={tr('设置与服务')}>
        <Card>
          <Row
            short
            icon="contrast"
            title={tr('偏好设置')}
            value={tr('外观 · 聊天 · 朗读')}
            current={over === 'preferences'}
            onClick={() => onOpen('preferences')}
          />
          <Row
            short
            icon="grid"
            title={tr('全部服务')}
            value={tr('隐私 · 数据 · 关于')}
            current={over === 'directory'}
            onClick={() => onOpen('directory')}
          />
          {isAndroid && (
            <Row
              icon="refresh"
              title={tr('版本与更新')}
              value={<VersionValue ctl={ctl} />}
              current={over === 'about'}
              onClick={() => onOpen('about')}
            />
          )}
        </Card>
      </Section>
      <p className={styles.foot}>Pemberlo · {tr('个人账号与服务')}</p>
    </div>
  )
}
