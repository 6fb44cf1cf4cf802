/*
 * Lists the organisations in a sheet, narrowed by a search on their names, and reports the one
 * that is clicked. It neither switches nor closes by itself on a choice: the caller does both in
 * onChoose.
 */
import { useTr } from '#i18n/locale.ts'
import type { OaOrgSummary } from '#people/organisations/OaOrgStore.ts'
import { Card } from '#ui/kit/Card.tsx'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'

interface Props {
  orgs: readonly OaOrgSummary[]
  /**
   * No row is selected when this is undefined.
   */
  current: string | undefined
  close: Close
  onChoose: (org: string) => void
}

/** All organisations of the user, to go over to another one. */
export function OrgSwitcher({ orgs, current, close, onChoose }: Props) {
  const tr = useTr()
  const search = useSearchBox()
  const wanted = search.applied.toLowerCase()
  // Both sides are in lower case, so that case doesn't matter. While nothing is searched for, all
  // organisations match. The order of the list is kept.
  const found = orgs.filter(({ name }) => name.toLowerCase().includes(wanted))
  return (
    <Sheet title={tr('切换企业')} close={close}>
      <SearchField {...search.inputProps} placeholder={tr('搜索')} />
      {found.length === 0 && <EmptyState scene="message" text={tr('没有匹配项')} />}
      {found.length > 0 && (
        <Card>
          {found.map(({ id, name, todo }) => (
            <Row
              key={id}
              title={todo > 0 ? `${name} (${todo})` : name}
              selected={id === current}
              onClick={() => onChoose(id)}
            />
          ))}
        </Card>
      )}
    </Sheet>
  )
}
