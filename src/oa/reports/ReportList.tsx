/*
 * Lists an organisation's reports, narrowed by kind and by scope, with ways to open one, refresh,
 * read on or write a new one. The choices live in `desk` and the rows in `desk.list`, and the view
 * subscribes to both. The chips and the scope sheet just tell the desk what was chosen, and the
 * list is drawn again from what the stores then hold. Where the relay can't pick out the reports
 * addressed to the reader, the texts change from loading more to searching on.
 */
import { useLocale, useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Listed } from '#ui/kit/Listed.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { useTimeZone } from '#ui/useToday.ts'
import { oaPersonName } from '../approvals/approvalTexts.ts'
import { OaPageHeader } from '../kit/OaPageHeader.tsx'
import type { Organisation } from '../Organisation.ts'
import { PersonFace } from './PersonFace.tsx'
import type { ReportDesk } from './ReportDesk.ts'
import styles from './ReportList.module.css'
import {
  commentCountText,
  formatReportTime,
  type OaReport,
  type ReportScope,
  reportKindFilters,
  reportKindLabel,
  reportScopeLabel,
  reportScopes,
} from './report.ts'

interface Props {
  organisation: Organisation
  desk: ReportDesk
  onBack: () => void
  /**
   * Takes an explicit undefined as well as being left out, so the pane can pass on its own
   * optional prop as it is.
   */
  onSwitchOrg?: (() => void) | undefined
  onWrite: () => void
}

/**
 * Being a record over `ReportScope`, it doesn't compile until a newly added scope has its text
 * here.
 */
const emptyTexts: Record<ReportScope, string> = {
  all: '还没有汇报',
  toMe: '没有提交给你的汇报',
  mine: '你还没有提交汇报',
}

export function ReportList({ organisation, desk, onBack, onSwitchOrg, onWrite }: Props) {
  const tr = useTr()
  // `kind` is '' while no kind is chosen. That is also the first of `reportKindFilters`, so the
  // same comparison marks the chip for everything.
  const { abilities, kind, scope } = useStore(desk)
  // The list is a store of its own: its rows, `more` and `isLoading` are subscribed to apart from
  // the desk's choices.
  const list = useStore(desk.list)
  const choosing = useOver()
  // Without `toMeFilter` the matching reports are picked out after a page has been read, so a load
  // can end with few rows or none while others lie further on. An empty list then isn't the final
  // word: with scope toMe, no `toMeFilter` and `more` true, it says that the search can go on and
  // offers a button. Once `more` is false, the usual empty text returns.
  const isSearching = scope === 'toMe' && !abilities.toMeFilter && list.more
  // Shared by the button in the empty list and the one below the rows, so both continue from the
  // same place.
  const readOn = () => void desk.list.loadMore()
  return (
    <div className={styles.page}>
      <OaPageHeader title={tr('汇报')} organisation={organisation} back={onBack} switchOrg={onSwitchOrg}>
        <Button kind="primary" size="small" onClick={onWrite}>
          {tr('写汇报')}
        </Button>
      </OaPageHeader>
      <div className={styles.content}>
        <nav className={styles.kinds} aria-label={tr('汇报类型')}>
          {reportKindFilters.map((filter) => (
            <Chip
              key={filter}
              aria-current={filter === kind || undefined}
              onClick={() => desk.show({ kind: filter })}
            >
              {reportKindLabel(filter, tr)}
            </Chip>
          ))}
        </nav>
        <div className={styles.tools}>
          <button
            type="button"
            className={styles.scope}
            aria-haspopup="dialog"
            onClick={() => choosing.open(true)}
          >
            {reportScopeLabel(scope, tr)}
            <Icon name="chevronDown" size={14} />
          </button>
          <span className={styles.note}>{tr('企业成员可见')}</span>
          <IconButton
            icon="refresh"
            size={16}
            tone="dim"
            label={tr('刷新汇报')}
            disabled={list.isLoading}
            onClick={() => void desk.refresh()}
          />
        </div>
        <Listed
          list={list}
          onRetry={() => void desk.reload()}
          scene="profile"
          saysOld
          empty={tr(isSearching ? '暂未找到匹配汇报，可继续查找' : emptyTexts[scope])}
          {...(isSearching && { action: { label: tr('继续查找'), onClick: readOn } })}
        >
          <div className={styles.card}>
            <Card>
              {list.rows.map((report) => (
                <ReportRow key={report.id} report={report} onOpen={() => desk.open(report)} />
              ))}
            </Card>
          </div>
          <div className={styles.end}>
            {list.more ? (
              <Button busy={list.isLoading} onClick={readOn}>
                {tr(list.isLoading ? '加载中…' : isSearching ? '继续查找' : '加载更多')}
              </Button>
            ) : (
              tr('已显示全部汇报')
            )}
          </div>
        </Listed>
      </div>
      <Opened over={choosing}>
        {(_, close) => (
          <Sheet title={tr('查看范围')} close={close}>
            <div className={styles.choices}>
              {reportScopes.map((choice) => (
                <Row
                  key={choice}
                  title={reportScopeLabel(choice, tr)}
                  selected={choice === scope}
                  onClick={() => {
                    close()
                    // Hands over the scope alone, as the chips hand over the kind alone. The desk
                    // has to keep the other half of the choice.
                    desk.show({ scope: choice })
                  }}
                />
              ))}
            </div>
          </Sheet>
        )}
      </Opened>
    </div>
  )
}

/**
 * The whole row is one button, so nothing inside it may be a control of its own, and its parts are
 * spans because a button may not contain blocks such as div. The comment count has the role of an
 * image with a label, so it is read out as '评论 3' and not as a bare number. That label also
 * becomes part of the button's name.
 */
function ReportRow({ report, onOpen }: { report: OaReport; onOpen: () => void }) {
  const tr = useTr()
  const locale = useLocale()
  const timeZone = useTimeZone()
  return (
    <button type="button" className={styles.row} onClick={onOpen}>
      <PersonFace person={report.author} size={40} />
      <span className={styles.main}>
        <span className={styles.about}>
          <span className={styles.name}>{oaPersonName(report.author)}</span>
          <time>{formatReportTime(report.createdAt, locale, timeZone)}</time>
        </span>
        <strong className={styles.title}>{report.title}</strong>
        <span className={styles.body} dir="auto">
          {report.body}
        </span>
        <span className={styles.foot}>
          <Tag>{reportKindLabel(report.kind, tr)}</Tag>
          <span
            className={styles.comments}
            title={tr('评论')}
            role="img"
            aria-label={`${tr('评论')} ${commentCountText(report)}`}
          >
            <Icon name="quote" size={14} full />
            {commentCountText(report)}
          </span>
        </span>
      </span>
    </button>
  )
}
