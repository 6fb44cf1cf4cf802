/*
 * Shows one editor sheet for a part of the attendance settings and closes it once the change is
 * stored. The form, the requests and their state live in an AttendanceEditing store made when the
 * sheet opens; this component draws its snapshot and turns the buttons into save, remove and
 * recalculate. Each of these resolves to a boolean, and true closes the sheet, has the settings
 * read again and tells the user. Once the store sets started, a second sheet about the people
 * listed there takes the place of the form.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { FormFields } from '#ui/kit/FormFields.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { AttendanceViewProps } from '../AttendanceView.ts'
import { AttendanceEditing } from './AttendanceEditing.ts'
import { attendanceFields, specialDayText } from './AttendanceFields.tsx'
import type { OpenEditor } from './attendanceForm.ts'
import { type AttendanceGroupsReply, knowsNextDayGrace } from './groupRecords.ts'
import styles from './groups.module.css'

/**
 * Groups are left out because their title depends on whether one is edited or created; every other
 * kind needs an entry.
 */
const titles = {
  members: '调整人员考勤',
  roster: '确认考勤名单',
  location: '位置校验',
  reminders: '考勤提醒',
  holidays: '节假日',
}

interface Props extends AttendanceViewProps {
  /** As they were when it was opened. */
  reply: AttendanceGroupsReply
  editor: OpenEditor
  close: Close
  /** Something is saved, or may be: everything has to be read again. */
  saved: () => void
}

/** Changes one part of how an organisation works. */
export function AttendanceEditor(props: Props) {
  const { capabilities, close, day, editor, organisation, reply, saved, say, yourIp } = props
  const tr = useTr()
  // Only a missing value falls back to the capabilities: a reply that says false stays false.
  const knowsGrace = reply.knowsGrace ?? knowsNextDayGrace(capabilities)
  // The initialiser runs once per mount, so a later render with another reply or day does not
  // replace the store or what was typed into it.
  const [editing] = useState(() => new AttendanceEditing({ organisation, reply, editor, day, knowsGrace }))
  const { awaited, busy, error, form, isUnconfirmed, specialDays, started } = useStore(editing)
  // The void keeps the promise from being returned to React, which would take it for a cleanup
  // function.
  useEffect(() => void editing.begin(), [editing])

  const confirm = useConfirm()
  const finish = (outcome = '已保存') => {
    close()
    saved()
    say(tr(outcome))
  }
  // False leaves the sheet open with the form as it is, so that an error from the store can be
  // read and the action tried again.
  const finishWhen = async (done: Promise<boolean>, outcome?: string) => {
    if (await done) finish(outcome)
  }
  // Handed to editing.save as a callback, so the store can put this question, with the names
  // filled in, in the middle of saving.
  const agree = (names: string) =>
    confirm({ message: `${tr('这些人员将离开原考勤组')}: ${names}`, confirmText: tr('确认') })
  const remove = async () => {
    const special = specialDays.find(({ day }) => day === form.day)
    // Names what will go: the group, else the listed special day matching the chosen date, else
    // the bare date when the list has no such day.
    const title = editor.group?.name ?? (special ? specialDayText(special, tr) : form.day)
    const question = { title, message: tr('确定删除？'), confirmText: tr('删除'), danger: true }
    if (await confirm(question)) await finishWhen(editing.remove(), '已删除')
  }
  const mayClose = () => {
    if (busy) return false
    // Only the relay knows what is saved by now.
    if (started || isUnconfirmed) saved()
    // With started set the form has already been sent, so there is nothing to discard and closing
    // needs no question. An unconfirmed save with further edits does both: it has the settings
    // read again, then asks.
    if (!started && editing.isDirty)
      return confirm({ message: tr('放弃未保存的修改？'), confirmText: tr('放弃'), danger: true })
    return true
  }

  // This return has to stay below the hooks, since React needs the same hooks in the same order on
  // every render.
  if (started) {
    return (
      <Sheet
        title={tr('这些人员今天已打卡')}
        close={close}
        mayClose={mayClose}
        actions={
          <>
            <Button size="tall" disabled={busy} onClick={() => finish()}>
              {tr('保留今天')}
            </Button>
            <Button
              size="tall"
              kind="primary"
              busy={busy}
              onClick={() => void finishWhen(editing.recalculate())}
            >
              {tr('重算以上人员')}
            </Button>
          </>
        }
      >
        <div className={styles.form}>
          <p>{started.map(({ name }) => name).join('、')}</p>
          <p className={styles.note}>{tr('保留今天的规则，或只对以上人员重算今天。')}</p>
          {error && <Notice tone="danger">{error}</Notice>}
        </div>
      </Sheet>
    )
  }

  const Fields = attendanceFields[editor.kind]
  // A new group has nothing to delete and the default group must stay; for holidays the button
  // acts on the date in the form.
  const mayDelete = editor.kind === 'holidays' || (editor.group && !editor.group.isDefault)
  return (
    <Sheet
      title={tr(editor.kind === 'group' ? (editor.group ? '编辑考勤组' : '新建考勤组') : titles[editor.kind])}
      tall
      close={close}
      mayClose={mayClose}
      actions={
        <>
          {mayDelete && (
            <Button size="tall" disabled={busy} onClick={() => void remove()}>
              {tr('删除')}
            </Button>
          )}
          <Button
            size="tall"
            kind="primary"
            busy={busy || awaited !== undefined}
            disabled={editor.kind === 'members' && form.people.length === 0}
            onClick={() => void finishWhen(editing.save(agree))}
          >
            {tr(busy ? '保存中…' : '保存')}
          </Button>
        </>
      }
    >
      <FormFields className={styles.form} waits={busy}>
        <Fields
          organisation={organisation}
          editor={editor}
          editing={editing}
          form={form}
          reply={reply}
          knowsGrace={knowsGrace}
          yourIp={yourIp}
        />
      </FormFields>
      {error && (
        <div className={styles.error}>
          <Notice tone="danger">{error}</Notice>
        </div>
      )}
    </Sheet>
  )
}
