import { toggleMark } from 'prosemirror-commands'
import type { Command } from 'prosemirror-state'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { bottomBar } from '#ui/KnownElements.ts'
import { Button } from '#ui/kit/Button.tsx'
import { FadingRow } from '#ui/kit/FadingRow.tsx'
import { useStore } from '#ui/useStore.ts'
import { useNotebookTr } from '../../notebookTr.ts'
import { insertBlock, toggleCodeBlock, toggleHeading, toggleList, toggleQuote } from '../document/commands.ts'
import type { Format } from '../document/formats.ts'
import { marks, nodes } from '../document/schema.ts'
import { insertText } from '../menus/offers.ts'
import type { NoteEditing } from '../NoteEditing.ts'
import styles from './FormatBar.module.css'

interface Props {
  editing: NoteEditing
  disabled: boolean
  uploadingImage: boolean
}

export function FormatBar({ editing, disabled, uploadingImage }: Props) {
  const tr = useNotebookTr()
  const { formats, canUndo, canRedo } = useStore(editing)
  const active = formats.split(' ')

  const format = (icon: IconName, label: string, command: Command, name?: Format) => (
    <BarButton
      icon={icon}
      label={label}
      disabled={disabled}
      pressed={name && active.includes(name)}
      onClick={() => editing.format(command)}
    />
  )
  return (
    <div
      ref={bottomBar}
      role="toolbar"
      aria-label={tr('排版工具栏')}
      className={styles.bar}
      onMouseDown={preventButtonFocusSteal}
    >
      <FadingRow className={styles.run}>
        {format('h1', tr('一级标题'), toggleHeading(1), 'h1')}
        {format('h2', tr('二级标题'), toggleHeading(2), 'h2')}
        {format('h3', tr('三级标题'), toggleHeading(3), 'h3')}
        <hr />
        {format('bold', tr('加粗'), toggleMark(marks.bold!), 'bold')}
        {format('italic', tr('斜体'), toggleMark(marks.italic!), 'italic')}
        {format('strike', tr('删除线'), toggleMark(marks.strike!), 'strike')}
        {format('code', tr('行内代码'), toggleMark(marks.code!), 'code')}
        <hr />
        {format('tasks', tr('待办清单', 'Task list'), toggleList(nodes.taskList!), 'taskList')}
        {format('ul', tr('无序列表'), toggleList(nodes.bulletList!), 'bulletList')}
        {format('ol', tr('有序列表', 'Ordered list'), toggleList(nodes.orderedList!), 'orderedList')}
        {format('quoteBlock', tr('引用'), toggleQuote, 'blockquote')}
        {format('codeBlock', tr('代码块'), toggleCodeBlock, 'codeBlock')}
        {format('minus', tr('分割线'), insertBlock(nodes.horizontalRule!.create()))}
        <hr />
        <BarButton
          icon="image"
          label={tr('插入图片')}
          disabled={disabled || uploadingImage}
          onClick={() => void editing.pickPicture()}
        />
        {format('link', tr('插入双链笔记'), insertText('[['))}
        <div className={styles.narrow}>
          <hr />
          <BarButton icon="undo" label={tr('撤销')} disabled={disabled || !canUndo} onClick={editing.undo} />
          <BarButton icon="redo" label={tr('重做')} disabled={disabled || !canRedo} onClick={editing.redo} />
        </div>
      </FadingRow>
      <div className={styles.narrow}>
        <Button kind="text" onClick={editing.leave}>
          {tr('完成')}
        </Button>
      </div>
    </div>
  )
}

interface BarButtonProps {
  icon: IconName
  label: string
  disabled: boolean
  pressed?: boolean
  onClick: () => void
}

const BarButton = ({ icon, label, disabled, pressed, onClick }: BarButtonProps) => (
  <button
    type="button"
    className={styles.button}
    title={label}
    aria-label={label}
    aria-pressed={pressed}
    disabled={disabled}
    onClick={onClick}
  >
    <Icon name={icon} size={20} full />
  </button>
)
