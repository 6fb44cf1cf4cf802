/*
 * Shows what opens over a page: menus, sheets, confirmations and toasts. A sheet that the page
 * opens itself is held by an `Over`: `open` puts something into it, `Opened` draws it and hands
 * over a matching `close`. The picker sheets are given just a value and a setter. Confirmations
 * come back as a promise, and toasts are called without waiting for a result.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '../kit/Button.tsx'
import { Chip } from '../kit/Chip.tsx'
import { Field } from '../kit/Field.tsx'
import { MenuButton } from '../kit/Menu.tsx'
import { TextArea } from '../kit/TextField.tsx'
import { type Close, Opened, useOver } from '../layers/Over.tsx'
import { copyAndToast, showToast } from '../layers/toast.ts'
import { useConfirm } from '../layers/useConfirm.ts'
import { SelectSheet } from '../sheets/SelectSheet.tsx'
import { Sheet } from '../sheets/Sheet.tsx'
import { DatePickerSheet } from '../wheels/DatePickerSheet.tsx'
import { DueTimeSheet } from '../wheels/DueTimeSheet.tsx'
import { dueLabel } from '../wheels/dates.ts'
import { MonthPickerSheet } from '../wheels/MonthPickerSheet.tsx'
import { TimePickerSheet } from '../wheels/TimePickerSheet.tsx'
import styles from './KitPage.module.css'

const nothing = () => {}

/**
 * Both buttons take the same items, one at each end of the line, so the menu can be seen opening
 * from either side of the screen.
 */
export function Menus() {
  const tr = useTr()
  // `as const` keeps the icon names as literals instead of widening them to `string`. Just the
  // last item does something visible when selected.
  const items = [
    { label: tr('待处理'), icon: 'todo', count: 2, onSelect: nothing },
    { label: tr('远程桌面'), icon: 'laptop', onSelect: nothing },
    { label: tr('新对话'), icon: 'squarePencil', disabled: true, onSelect: nothing },
    { label: tr('移除'), icon: 'trash', danger: true, onSelect: () => showToast(tr('已移除')) },
  ] as const
  return (
    <div className={styles.line}>
      <MenuButton icon="more" label={tr('更多')} items={items} />
      <span style={{ flex: 1 }} />
      <MenuButton icon="dots" label={tr('更多操作')} items={items} />
    </div>
  )
}

export function Sheets() {
  const tr = useTr()
  // The value is the index and the label counts from one, so 2 selects “Model 3”. The disabled
  // index 4 is “Model 5”.
  const [model, setModel] = useState(2)
  // Matches none of the three options, so the sheet starts without a choice.
  const [size, setSize] = useState('')
  // Local date and time without a zone. The pickers after it start from an empty string, so both
  // the filled and the unset look are on the page.
  const [date, setDate] = useState('2026-06-13T17:30')
  const [day, setDay] = useState('')
  const [time, setTime] = useState('')
  const [month, setMonth] = useState('')
  // Carries no data, so its content type is `true` and opening it is `open(true)`.
  const todo = useOver()
  return (
    <>
      <Field label={tr('模型')}>
        <SelectSheet
          value={model}
          onChange={setModel}
          title={tr('选择模型')}
          options={Array.from({ length: 12 }, (_, index) => ({
            value: index,
            label: `Model ${index + 1}`,
            disabled: index === 4,
          }))}
        />
      </Field>
      <Field label={tr('大小')}>
        <SelectSheet
          value={size}
          onChange={setSize}
          options={['小', '中', '大'].map((label) => ({ value: label, label: tr(label) }))}
        />
      </Field>
      <Field label={tr('日期')}>
        <div className={styles.stack}>
          <DatePickerSheet withTime value={date} onChange={setDate} />
          <DatePickerSheet value={day} onChange={setDay} />
          <TimePickerSheet value={time} onChange={setTime} />
          <MonthPickerSheet value={month} onChange={setMonth} />
        </div>
      </Field>
      <Button onClick={() => todo.open(true)}>{tr('新待办')}</Button>
      <Opened over={todo}>{(_, close) => <NewTodo close={close} />}</Opened>
    </>
  )
}

/**
 * The draft lives in this component. `Opened` gives each opening a new key, so text, due time and
 * names start afresh when the sheet is opened again. Both actions merely close the sheet; nothing
 * is passed back to the page.
 */
function NewTodo({ close }: { close: Close }) {
  const tr = useTr()
  const [text, setText] = useState('周五前把结算页回归测一遍')
  // An empty string means no reminder: being falsy, it selects the “不提醒” label, and `dueLabel` is
  // called just for a set time.
  const [due, setDue] = useState('')
  // An `Over` holds one thing at a time, so the time sheet needs its own to lie on top of this
  // one. Living in here, it also goes away together with the sheet beneath it.
  const dueTime = useOver()
  // A click takes a name out or appends it, always as a new array so that React sees the change.
  // From 周以宁, 阿栗, a click on 周以宁 leaves 阿栗, and a second click gives 阿栗, 周以宁.
  const [called, setCalled] = useState(['周以宁', '阿栗'])
  return (
    <Sheet
      title={tr('新待办')}
      close={close}
      actions={
        <>
          <Button size="tall" onClick={close}>
            {tr('取消')}
          </Button>
          <Button size="tall" kind="primary" onClick={close}>
            {tr('添加')}
          </Button>
        </>
      }
    >
      <TextArea label={tr('要做什么')} value={text} onChange={setText} />
      <Field label={tr('到期提醒')}>
        <Chip icon="clock" chevron onClick={() => dueTime.open(true)}>
          {due ? dueLabel(due, tr, Date.now()) : tr('不提醒')}
        </Chip>
      </Field>
      <Field label={tr('到点 @ 谁')}>
        <div className={styles.line}>
          {['周以宁', '阿栗', '林陌', '顾然'].map((name) => (
            <Chip
              key={name}
              selected={called.includes(name)}
              onClick={() =>
                setCalled(
                  called.includes(name) ? called.filter((other) => other !== name) : [...called, name],
                )
              }
            >
              {name}
            </Chip>
          ))}
        </div>
      </Field>
      <Opened over={dueTime}>
        {(_, close) => <DueTimeSheet value={due} onPick={setDue} onClose={close} />}
      </Opened>
    </Sheet>
  )
}

export function Questions() {
  const tr = useTr()
  const confirm = useConfirm()
  // Undefined until a question has been answered, which keeps “false” apart from “not asked yet”.
  // The answer goes through `String` because React draws nothing for a bare boolean.
  const [answer, setAnswer] = useState<boolean>()
  return (
    <div className={styles.line}>
      <Button
        onClick={async () =>
          setAnswer(
            await confirm({
              title: tr('删除会话'),
              message: '删除“周末爬山小队”后，聊天记录会从这台手机移除，其他成员不受影响。',
              confirmText: tr('删除'),
              danger: true,
            }),
          )
        }
      >
        {tr('删除会话')}
      </Button>
      <Button
        onClick={async () =>
          setAnswer(
            await confirm({
              message: '已经是最新版本。',
              hideCancel: true,
              confirmText: tr('知道了'),
            }),
          )
        }
      >
        {tr('检查更新')}
      </Button>
      {answer !== undefined && String(answer)}
    </div>
  )
}

/**
 * One button copies a short text, the other shows a text too long for one line, to check that the
 * toast cuts it off.
 */
export function Toasts() {
  const tr = useTr()
  return (
    <div className={styles.line}>
      <Button onClick={() => copyAndToast('Pemberlo')}>{tr('复制')}</Button>
      <Button onClick={() => showToast('一条很长的提示，长到一行放不下，所以它在末尾用省略号截断，不会换行')}>
        {tr('更多')}
      </Button>
    </div>
  )
}
