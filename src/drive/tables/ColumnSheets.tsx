import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { pasteChoices } from '#ui/pasteChoices.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { Choices } from '../screen/sheets/Choices.tsx'
import { writtenOptions } from './cellTexts.ts'
import type { CloudTableColumn, CloudTableOp } from './cloudTable.ts'
import styles from './sheets.module.css'

interface ColumnProps {
  column: CloudTableColumn
  onRename: () => void
  onMove: (direction: -1 | 1) => unknown
  onDelete: () => unknown
  onClose: Close
}

export function ColumnSheet({ column, onClose, onDelete, onMove, onRename }: ColumnProps) {
  return (
    <Sheet title={column.name} close={onClose}>
      <Choices
        choices={[
          { icon: 'pencil', label: '重命名', run: onRename },
          { icon: 'arrowLeft', label: '左移', run: () => onMove(-1) },
          { icon: 'arrowRight', label: '右移', run: () => onMove(1) },
          { icon: 'trash', label: '删除列', danger: true, run: onDelete },
        ]}
        onChosen={onClose}
      />
    </Sheet>
  )
}

/** Columns of files can't be added. */
const newTypes = [
  ['text', '文本'],
  ['number', '数字'],
  ['date', '日期'],
  ['checkbox', '勾选'],
  ['select', '下拉'],
  ['person', '人员'],
  ['formula', '公式'],
] as const satisfies readonly [CloudTableColumn['type'], string][]

type NewColumn = Extract<CloudTableOp, { t: 'col.add' }>

interface NewProps {
  /** Answers whether the relay has taken it. */
  onAdd: (column: NewColumn) => Promise<boolean>
  error: string
  onClose: Close
}

/** What was written stays until the column is there. */
export function NewColumnSheet({ error, onAdd, onClose }: NewProps) {
  const tr = useTr()
  const [name, setName] = useState('')
  const [type, setType] = useState<(typeof newTypes)[number][0]>('text')
  const [options, setOptions] = useState('')
  const [expression, setExpression] = useState('')
  const [state, setState] = useState<'adding' | 'failed' | 'idle'>('idle')
  const isAdding = state === 'adding'
  const configs = { select: { options: writtenOptions(options) }, formula: { expression } }
  const add = async () => {
    const given = givenName(name.trim())
    if (!given || isAdding) return
    setState('adding')
    const config = type === 'select' || type === 'formula' ? configs[type] : {}
    if (await onAdd({ t: 'col.add', name: given, type, config })) onClose()
    else setState('failed')
  }
  return (
    <Sheet
      title={tr('加列')}
      close={onClose}
      mayClose={() => !isAdding}
      actions={
        <>
          <Button size="tall" disabled={isAdding} onClick={onClose}>
            {tr('取消')}
          </Button>
          <Button size="tall" kind="primary" busy={isAdding} onClick={() => void add()}>
            {tr('加列')}
          </Button>
        </>
      }
    >
      <TextField
        label={tr('列名')}
        labelHidden
        placeholder={tr('列名')}
        readOnly={isAdding}
        value={name}
        onChange={setName}
      />
      <div className={styles.types}>
        {newTypes.map(([id, label]) => (
          <Chip key={id} selected={id === type} disabled={isAdding} onClick={() => setType(id)}>
            {tr(label)}
          </Chip>
        ))}
      </div>
      {type === 'select' && (
        <TextField
          label={tr('下拉')}
          labelHidden
          placeholder={tr('选项,逗号分隔,如:在售,预售,停售')}
          onPaste={pasteChoices(',')}
          readOnly={isAdding}
          value={options}
          onChange={setOptions}
        />
      )}
      {type === 'formula' && (
        <TextField
          label={tr('公式')}
          labelHidden
          placeholder={tr('如 {单价} * {数量}')}
          readOnly={isAdding}
          value={expression}
          onChange={setExpression}
        />
      )}
      {state === 'failed' && error && <Notice tone="danger">{error}</Notice>}
    </Sheet>
  )
}
