/*
 * Gathers the services into groups, narrows them by the search and draws them as cards.
 * `useServices` reads the live values, such as balance, version and cache size, through hooks and
 * puts them into the rows, and `findEntries` picks from the result what fits the search. Taps lead
 * to other pages through `onOpen`, or to a legal text through `openLegalPage`. The open page,
 * `over`, marks its row and also decides when the cache size is read again.
 */
import { useEffect, useState } from 'react'
import { aiConsentLabel, useAiConsent } from '#account/consent/aiConsent.ts'
import {
  formatReferralAmount,
  referralEntryVisible,
  referralFx,
} from '#account/credits/referral/referralAmounts.ts'
import { useReferralSummary } from '#account/credits/referral/useReferralSummary.ts'
import { useBalance } from '#account/credits/useBalance.ts'
import { openLegalPage } from '#account/legalPages.ts'
import { imMediaCacheStats } from '#files/mediaCaches.ts'
import { useLocale, useTr } from '#i18n/locale.ts'
import { LocationSettings } from '#location/settings/LocationSettings.tsx'
import { isAndroid, isIos, isWebBuild } from '#platform/native.ts'
import { useController } from '#relay/useController.ts'
import { formatBytes } from '#shared/text/sizes.ts'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import { useTools, useWorkGroup } from '../home/services.tsx'
import type { MePageProps } from '../pages.ts'
import { useAppUpdate } from '../update/appUpdateFor.ts'
import { VersionValue } from '../update/VersionValue.tsx'
import { MeSectionGroups } from './MeSectionGroups.tsx'
import { findEntries, type MeGroup } from './meEntries.ts'
import styles from './ServiceDirectoryPage.module.css'

/** Everything that can be opened, to be searched. */
export function ServiceDirectoryPage(props: MePageProps) {
  const tr = useTr()
  const { inputProps, applied } = useSearchBox()
  // The groups are built anew on each render, since their values come from hooks; the search only
  // picks from them afterwards.
  const found = findEntries(useServices(props), applied)
  // The notice counts groups, not entries: it shows only when `findEntries` gives back no group at
  // all. `role="status"` lets screen readers announce it without moving the focus.
  return (
    <CardsPage title={tr('全部服务')} onBack={props.onBack}>
      <div className={styles.search}>
        <SearchField {...inputProps} placeholder={tr('搜索服务')} label={tr('搜索全部服务')} />
      </div>
      <MeSectionGroups groups={found} over={props.over} />
      {found.length === 0 && (
        <p className={styles.none} role="status">
          {tr('没有匹配的服务，换个词试试。')}
        </p>
      )}
    </CardsPage>
  )
}

/**
 * A hook, so it has to run on each render, whatever is searched for. A group may have no entries,
 * as the one for referrals where that entry isn't visible; `MeSectionGroups` skips such groups.
 */
function useServices({ ctl, onOpen, over }: MePageProps): readonly MeGroup[] {
  const tr = useTr()
  // The locale shapes numbers too: a balance of 12345 reads '12,345' in English.
  const locale = useLocale()
  const consent = useAiConsent()
  const work = useWorkGroup({ ctl, onOpen, over })
  const tools = useTools({ ctl, onOpen, over }, true)
  // `newer` matters only on Android, where the version row then shows `VersionValue`. Other
  // installed builds show 'v' and the version, or 'v…' until it is known, and the web build shows
  // neither.
  const { version, newer } = useAppUpdate(ctl)
  // Undefined while the sign-in methods or the phone aren't known; the security row then has no
  // value.
  const phone = useController(ctl, ({ authMethods }) => authMethods?.phoneMasked)
  const balance = useBalance(ctl)
  const referral = useReferralSummary(ctl, over === 'referral')
  // A summary that isn't there counts as 0, and at 0 the referral row's value is `false` instead
  // of an amount.
  const earnings = referral?.balanceCents ?? 0
  // Flips when the cache page opens and again when it closes, so the row shows what is left after
  // clearing.
  const cacheBytes = useCacheBytes(over === 'cache')
  return [
    work,
    { title: tr('常用工具'), entries: tools },
    {
      title: tr('账号与偏好'),
      entries: [
        {
          key: 'security',
          icon: 'settings',
          label: tr('账号与安全'),
          value: phone,
          onClick: () => onOpen('security'),
        },
        {
          key: 'preferences',
          icon: 'contrast',
          label: tr('偏好设置'),
          value: tr('外观 · 聊天 · 朗读'),
          onClick: () => onOpen('preferences'),
        },
        {
          key: 'profile',
          icon: 'pencil',
          label: tr('个人资料'),
          value: tr('头像 · 昵称 · 账号'),
          onClick: () => onOpen('profile'),
        },
        {
          key: 'recharge',
          icon: 'coins',
          label: tr('充值与余额'),
          value: balance?.toLocaleString(locale),
          onClick: () => onOpen('recharge'),
        },
        {
          key: 'usage',
          icon: 'clock',
          label: tr('消耗统计'),
          value: tr('今日 · 本周 · 本月'),
          onClick: () => onOpen('usage'),
        },
      ],
    },
    {
      title: tr('服务与权益'),
      entries: referralEntryVisible(isIos, referral)
        ? [
            {
              key: 'referral',
              icon: 'share',
              label: tr('推广'),
              value:
                earnings > 0 &&
                formatReferralAmount(earnings, { zh: locale === 'zh', fx: referralFx(referral) }),
              onClick: () => onOpen('referral'),
            },
          ]
        : [],
    },
    {
      title: tr('隐私与数据'),
      entries: [
        {
          key: 'ai-providers',
          icon: 'sparkles',
          label: tr('AI 服务提供方'),
          value: aiConsentLabel(consent, locale),
          onClick: () => onOpen('ai-providers'),
        },
        ...(isAndroid ? [{ key: 'location', label: tr('定位设置'), content: <LocationSettings row /> }] : []),
        {
          key: 'cache',
          icon: 'drive',
          label: tr('缓存管理'),
          value: cacheBytes > 0 ? formatBytes(cacheBytes) : tr('暂无'),
          onClick: () => onOpen('cache'),
        },
      ],
    },
    {
      title: tr('支持与关于'),
      entries: [
        { key: 'guide', icon: 'book', label: tr('使用说明'), onClick: () => onOpen('guide') },
        {
          key: 'privacy',
          icon: 'file',
          label: tr('隐私政策'),
          external: true,
          // No page of this tab opens here, so `over` never names this row; `external` makes it
          // lead 'out'.
          onClick: () => openLegalPage(ctl, 'privacy'),
        },
        {
          key: 'terms',
          icon: 'file',
          label: tr('用户协议'),
          external: true,
          onClick: () => openLegalPage(ctl, 'terms'),
        },
        {
          key: 'about',
          icon: 'refresh',
          label: tr('版本与更新'),
          value: isWebBuild ? (
            tr('网页版 · 始终最新')
          ) : newer && isAndroid ? (
            <VersionValue ctl={ctl} />
          ) : (
            `v${version ?? '…'}`
          ),
          onClick: () => onOpen('about'),
        },
      ],
    },
  ]
}

/** How much the phone keeps of chats' media; the page that clears it may have changed that. */
function useCacheBytes(isManaged: boolean) {
  // Stays 0 until the first effect has run, so the row says '暂无' on the first render.
  const [bytes, setBytes] = useState(0)
  // The effect's body doesn't use `isManaged`; it is a dependency only to have the size read again
  // at each flip. Without it, the size from the first render would stay for as long as the
  // directory is mounted.
  useEffect(() => setBytes(imMediaCacheStats().bytes), [isManaged])
  return bytes
}
