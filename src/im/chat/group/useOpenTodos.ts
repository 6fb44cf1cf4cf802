import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useConv } from '../ChatContext.ts'

/** How much the group still has to do. */
export const useOpenTodos = () =>
  useStore(useIm().messaging.todos.of(useConv()), ({ rows }) => rows.filter(({ done }) => !done).length)
