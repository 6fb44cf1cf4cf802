/*
 * Shows a count such as 2/5 on a chip and opens the full plan in a sheet. The chip goes away once
 * all is done, and also for an empty plan, as every() holds for an empty list. The sheet stands
 * outside that condition, so finishing the last item doesn't close it under the reader.
 */
import { PlanItems } from '#agent/render/tools/PlanItems.tsx'
import { useTr } from '#i18n/locale.ts'
import type { TodoItem } from '#shared/transcript/sessionMessages.ts'
import { Chip } from '#ui/kit/Chip.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { isDone } from './currentPlan.ts'

/** How far the assistant has got with its plan; a tap shows the whole of it. */
export function PlanPill({ todos }: { todos: readonly TodoItem[] }) {
  const tr = useTr()
  const reading = useOver()
  const count = `${todos.filter(isDone).length}/${todos.length}`
  return (
    <>
      {!todos.every(isDone) && (
        <Chip
          icon="todo"
          aria-haspopup="dialog"
          title={tr('查看当前计划')}
          onClick={() => reading.open(true)}
        >
          {tr('计划')} {count}
        </Chip>
      )}
      <Opened over={reading}>
        {(_, close) => (
          <Sheet title={tr('计划')} note={count} close={close}>
            <PlanItems todos={todos} />
          </Sheet>
        )}
      </Opened>
    </>
  )
}
