/*
 * Shows a main account its members, with totals, search and the sheets for changing them, and a
 * member account its own standing instead. The list lives in a `SubAccounts` store that is made
 * once per mounted page; polling, typing and scrolling call its methods, and the view it publishes
 * comes back through `useStore`. Changes go from the sheets to `members.act`, which reads the list
 * anew after a success. What is typed filters the loaded rows at once, until the relay's own
 * result for it arrives.
 */
import { useEffect, useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Card } from '#ui/kit/Card.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import { copyToClipboard } from '#ui/texts/copyToClipboard.ts'
import { useStore } from '#ui/useStore.ts'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import { SmallFigures, TotalFigure } from '../credits/Figures.tsx'
import { Aside, InPlace, ListEnd } from '../credits/PageWords.tsx'
import { useWholeCredits } from '../credits/wholeCredits.ts'
import { MemberSheets } from './MemberSheets.tsx'
import { MyStanding } from './MyStanding.tsx'
import { isSubAccountName } from './memberNames.ts'
import { filterSubAccounts, isAtCapacity, subAccountTotals } from './memberRecords.ts'
import { SubAccountRow } from './SubAccountRow.tsx'
import { SubAccounts, type SubAccountsView } from './SubAccounts.ts'
import styles from './SubAccountsPage.module.css'
import type { MemberSheet } from './sheetKinds.ts'

const noteShownForMs = 2500
const pollMs = 30_000

const tell = (text: string) => showToast(text, noteShownForMs)

interface Props {
  ctl: MultiNodeController
  onBack: () => void
}

/** The accounts that a main account has made for its team; a member sees its own standing. */
export function SubAccountsPage(props: Props) {
  const tr = useTr()
  // The account serves as key below, so signing in to another one mounts a fresh page, with its
  // own store and no rows left from before.
  const account = useController(props.ctl, accountKeyOf)
  if (!isSubAccountName(account)) return <Members key={account} {...props} account={account} />
  return (
    <CardsPage title={tr('企业子账号')} onBack={props.onBack}>
      <MyStanding key={account} ctl={props.ctl} account={account} />
    </CardsPage>
  )
}

function Members({ ctl, onBack, account }: Props & { account: string }) {
  const tr = useTr()
  // The initializer runs on the first render only, so the store outlives re-renders. It may start
  // with a first page kept from earlier, and rows can then show before the relay has answered.
  const [members] = useState(() => new SubAccounts(ctl, tell))
  const view = useStore(members)
  const { rows, capacity, unverifiedCount = 0, query, isBusy } = view
  const { inputProps, applied } = useSearchBox()
  const sheets = useOver<MemberSheet>()
  const isFull = isAtCapacity(capacity)
  // This also brings the first load, as nothing else on the page asks for one unprompted. Once the
  // day's list is read, a round asks only for the capacity, and reads the list again if the number
  // used has changed.
  useVisiblePolling(members.look, pollMs)
  // Leaving cancels a search that is still waiting and makes answers under way count as outdated.
  useEffect(() => members.leave, [members])

  // `query` is what the rows answer to, `applied` what the box holds. After typing "al" they
  // differ until the reply is in, and meanwhile the loaded rows are filtered by name and note.
  const isFound = query === applied
  const shown = rows && (isFound ? rows : filterSubAccounts(rows, applied))
  const copy = async (text: string) => tell(tr((await copyToClipboard(text)) ? '已复制' : '复制失败'))
  const nothing = () => {
    // No match among the loaded rows proves nothing while there are more: with 50 of 120 loaded,
    // the member may be among the other 70, so this says loading rather than none.
    if (!isFound && view.total > (rows?.length ?? 0)) return '加载中…'
    if (applied) return '没有匹配的子账号'
    // At capacity the button for creating is disabled, so the hint to press it would lead nowhere.
    return isFull
      ? '联系管理员开通'
      : '还没有子账号。点右上角 + 创建,团队成员用完整用户名登录桌面 / 手机 / 命令行,消费走你的积分。'
  }
  return (
    <CardsPage
      title={tr('企业子账号')}
      onBack={onBack}
      onNearEnd={() => void members.loadMore()}
      action={
        <IconButton
          icon="plus"
          label={tr('创建子账号')}
          disabled={isFull}
          onClick={() => sheets.open({ kind: 'create' })}
        />
      }
    >
      <Summary view={view} isSearching={applied !== ''} />
      {unverifiedCount > 0 && (
        <Section>
          <Notice tone="warning">
            <span className={styles.unverified}>
              <b>{fillPlaceholders(tr('{n} 个子账号还没验证手机号'), { n: unverifiedCount })}</b>
              <span>{tr('按国家规定，每位成员都要用自己的手机号验证一次；成员登录后按提示操作即可。')}</span>
            </span>
          </Notice>
        </Section>
      )}
      <SearchField
        {...inputProps}
        onApply={(text) => {
          // The box is updated first, which filters the loaded rows right away; the search itself
          // waits for a pause in typing.
          inputProps.onApply(text)
          // `applied` is still the value of this render, whatever the call above has set. Text
          // that differs from it only by outer spaces starts no new search.
          if (text.trim() !== applied) members.search(text)
        }}
        placeholder={tr('搜索子账号名 / 备注')}
      />
      <Section>
        <Card>
          {shown?.map((member) => (
            <SubAccountRow
              key={member.id}
              member={member}
              onMore={() => sheets.open({ kind: 'actions', member })}
            />
          ))}
          {shown?.length === 0 && <InPlace>{tr(nothing())}</InPlace>}
          {!shown && <InPlace>{tr('加载中…')}</InPlace>}
        </Card>
        {isFound && <Loaded view={view} />}
      </Section>
      <Aside>
        {tr('子账号用完整用户名登录:')}
        <b>{account}:alice</b>
        {tr('(含冒号),桌面 / 手机 / 命令行通用。')}
      </Aside>
      <Aside>
        {tr('子账号消费走你的积分,不能自己充值;月限额 0 = 不限。停用立刻下线,删除会一并清除它的用量记录。')}
      </Aside>
      <Opened over={sheets}>
        {(sheet, close) => (
          <MemberSheets
            sheet={sheet}
            close={close}
            owner={account}
            busy={isBusy}
            isFull={isFull}
            act={members.act}
            onCopy={(text) => void copy(text)}
            onTell={tell}
            onOpen={sheets.open}
          />
        )}
      </Opened>
    </CardsPage>
  )
}

function Summary({ view, isSearching }: { view: SubAccountsView; isSearching: boolean }) {
  const tr = useTr()
  const { rows = [], total, capacity } = view
  // Adds up the loaded rows, not the whole team, which is why the caption below names how many
  // they are.
  const { monthUsed, todayUsed, active } = subAccountTotals(rows)
  const written = useWholeCredits()
  // Looks at `view.rows`, since `rows` has a default: before anything is known a dash stands here,
  // not a misleading 0.
  const whole = (credits: number) => (view.rows ? written(credits) : '–')
  // With 50 of 120 members loaded, the month's label says that it covers the first 50. During a
  // search this is left out.
  const isPart = rows.length < total && !isSearching
  const part = isPart ? ` · ${fillPlaceholders(tr('前{n}个'), { n: rows.length })}` : ''
  // Returns keys for `tr`. Without a capacity from the relay, the large figure is the plain total
  // and its caption changes with it.
  const caption = () => {
    if (isAtCapacity(capacity)) return '联系管理员开通'
    return capacity ? '子账号名额（已用 / 上限）' : '个子账号'
  }
  return (
    <Section>
      <Card>
        <TotalFigure label={tr('团队成员共用你的积分 · 可单独限额')}>
          {capacity ? (
            <>
              {capacity.used}
              <span className={styles.of}> / {capacity.effectiveLimit}</span>
            </>
          ) : view.rows ? (
            total
          ) : (
            '–'
          )}{' '}
          <small>{tr(caption())}</small>
        </TotalFigure>
        <SmallFigures
          figures={[
            [tr('本月合计消耗') + part, whole(monthUsed)],
            [tr('今日'), whole(todayUsed)],
            [tr('启用中'), whole(active)],
          ]}
        />
      </Card>
    </Section>
  )
}

/**
 * The line at the list's end, drawn only when the rows are the answer to what is typed, as `total`
 * would otherwise belong to another search.
 */
function Loaded({ view }: { view: SubAccountsView }) {
  const tr = useTr()
  const { rows, total, isLoadingMore } = view
  // An empty list has its own words in the card above.
  if (!rows || rows.length === 0) return null
  const text = () => {
    if (isLoadingMore) return tr('加载中…')
    // 50 of 120 reads as loaded "50 / 120"; once all are there, only the total is given. The trim
    // removes the space left over if the last word translates to nothing.
    return rows.length < total
      ? `${tr('已加载')} ${rows.length} / ${total}`
      : `${tr('共')} ${total} ${tr('个')}`.trim()
  }
  return <ListEnd>{text()}</ListEnd>
}
