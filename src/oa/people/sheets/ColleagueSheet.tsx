/*
 * Lists the user's AI colleagues that could still join the organisation and adds one at a tap. The
 * rows from useColleagues pass three filters: withoutOaColleagues, then the ids already among the
 * members, then the search text. Adding goes through desk.runMemberOp, and the desk's busy flag
 * disables the buttons. An added colleague leaves the list once the organisation's members contain
 * its id, so nothing is taken out by hand here.
 */
import { useTr } from '#i18n/locale.ts'
import { withoutOaColleagues } from '#people/roster/colleague.ts'
import { useColleagueNotes } from '#people/roster/useColleagueNotes.ts'
import { useColleagues } from '#people/roster/useColleagues.ts'
import { PersonRow } from '#people/rows/PersonRow.tsx'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { IconFace } from '#ui/kit/Avatar.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { OaErrorRetry } from '../../kit/OaErrorRetry.tsx'
import { memberOps } from '../memberOps.ts'
import type { SheetProps } from './MemberSheets.tsx'
import styles from './sheets.module.css'

/** The user's own AI colleagues that don't work at the organisation yet. */
export function ColleagueSheet({ organisation, desk, close, say }: SheetProps) {
  const tr = useTr()
  const { busy } = useStore(desk)
  const { members } = useStore(organisation)
  const { error, errored, loading, reload, rows } = useColleagues(organisation.ctl)
  const noteOf = useColleagueNotes(organisation.ctl)
  const search = useSearchBox()
  // A set spares a scan of the members for each row. Members without a colleagueId add at most
  // undefined, which equals no string id.
  const employed = new Set(members.map(({ colleagueId }) => colleagueId))
  const candidates = withoutOaColleagues(rows).filter(({ id }) => !employed.has(id))
  const wanted = search.applied.toLowerCase()
  // Name and title are joined by a blank, so a search can span both: "Ada" with the title "Sales
  // Lead" is found by "ada sales". A search that is still empty keeps every candidate.
  const found = candidates.filter(({ name, title }) => `${name} ${title}`.toLowerCase().includes(wanted))
  const add = (id: string) =>
    desk.runMemberOp(memberOps(organisation.path).addColleague(id), () => say(tr('已拉进企业')))
  // When no row is left, loading decides the text first. An error with no reload running leaves
  // just the retry box. Otherwise 3 candidates with 0 found read as no match, and 0 candidates as
  // nobody to add.
  return (
    <Sheet title={tr('添加我的 AI 同事')} close={close} tall>
      <div className={styles.search}>
        <SearchField {...search.inputProps} placeholder={tr('搜索')} keepsFocus />
      </div>
      {errored && (
        <OaErrorRetry
          error={error || tr('AI 同事列表暂时无法加载')}
          retry={() => void reload()}
          loading={loading}
        />
      )}
      {found.map((colleague) => (
        <PersonRow
          key={colleague.id}
          face={<IconFace icon="robot" size={40} />}
          name={colleague.name}
          note={noteOf(colleague)}
          actions={
            // The next one moves up once this one is gone.
            <Button
              ref={ignoreEarlyTaps}
              size="small"
              aria-description={colleague.name}
              disabled={busy}
              onClick={() => void add(colleague.id)}
            >
              {tr('拉进企业')}
            </Button>
          }
        />
      ))}
      {found.length === 0 && (loading || !errored) && (
        <p className={styles.none}>
          {tr(loading ? '加载中…' : candidates.length > 0 ? '没有匹配项' : '没有可添加的 AI 同事')}
        </p>
      )}
    </Sheet>
  )
}
