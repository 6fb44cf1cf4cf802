import { useLocale } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import { useStore } from '#ui/useStore.ts'
import { useNotebookTr } from '../notebookTr.ts'
import { noteDateLabel } from '../notes/dates.ts'
import { pageOf } from '../notes/note.ts'
import { noteExcerpt, noteTitle } from '../notes/texts.ts'
import type { NoteListPaneProps } from '../screen/places.ts'
import { syncText } from '../screen/syncText.ts'

export function NoteListPane({ desk, onBack }: NoteListPaneProps) {
  const tr = useNotebookTr()
  const isEnglish = useLocale() === 'en'
  const { notes, sync } = useStore(desk.notebook)
  const open = useStore(desk.pages, ({ open }) => open.at(-1)?.id)
  const latest = [...notes].sort((a, b) => b.updated - a.updated)
  return (
    <CardsPage
      title={tr('个人笔记')}
      onBack={onBack}
      action={
        <Button kind="primary" size="small" icon="plus" onClick={() => desk.newNote()}>
          {tr('新建', 'New')}
        </Button>
      }
    >
      <p role="status">{syncText(sync.status, tr)}</p>
      <Card>
        {latest.map((note) => {
          const page = pageOf(note)
          return (
            <Row
              key={note.id}
              icon={page ? 'file' : 'lock'}
              title={page ? noteTitle(page, tr('无标题笔记')) : tr('已加密笔记')}
              note={page ? noteExcerpt(page.markdown, page.title) : tr('端到端密码保护')}
              value={noteDateLabel(note.updated, isEnglish)}
              current={note.id === open}
              leads="nowhere"
              onClick={() => desk.openNote(note)}
            />
          )
        })}
      </Card>
    </CardsPage>
  )
}
