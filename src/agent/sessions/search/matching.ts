import { cutToUnits } from '#shared/text/codePoints.ts'
import { sessionFolderLabel } from '../rows/labels.ts'
import { pinnedFirst, type SessionListRow } from '../rows/sessionListRow.ts'

const sessionQueryMaxLength = 200

/** What a session without a title is called, in any language and version of the app. */
const untitledSessionTitles = ['未命名对话', 'Untitled chat', '未命名会话', 'Untitled conversation']

/** What is searched for; empty for no search. */
export const normalizeSessionQuery = (text: string) => cutToUnits(text.trim(), sessionQueryMaxLength)

const normalizeSearchText = (text: string) => text.replaceAll('\\', '/').replace(/\s/g, '').toLowerCase()

/** The texts in which a row is found; they take longer to make than to search. */
const searchTexts = new WeakMap<SessionListRow, readonly string[]>()

function searchTextsOf(row: SessionListRow) {
  const known = searchTexts.get(row)
  if (known) return known
  const titles = row.title.trim() ? [row.title] : untitledSessionTitles
  const texts = [...titles, sessionFolderLabel(row)].map(normalizeSearchText)
  searchTexts.set(row, texts)
  return texts
}

export function matchingSessions(rows: readonly SessionListRow[], query: string): readonly SessionListRow[] {
  const wanted = normalizeSearchText(query)
  return wanted ? rows.filter((row) => searchTextsOf(row).some((text) => text.includes(wanted))) : rows
}

/** What the computer has found joins what the phone has, whose own copy of a row counts. */
export function mergeSearchRows(local: readonly SessionListRow[], host: readonly SessionListRow[]) {
  const byId = new Map([...host, ...local].map((row) => [row.id, row]))
  return pinnedFirst([...byId.values()].sort((a, b) => b.updatedAt - a.updatedAt))
}
