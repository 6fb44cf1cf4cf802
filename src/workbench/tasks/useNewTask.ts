import { useStore } from '#ui/useStore.ts'
import { openSpace, spacesOf } from '../spaces/Spaces.ts'
import type { Workbench } from '../Workbench.ts'
import { newTaskOf } from './NewTask.ts'

/** The task that is being written in the space on screen; the other spaces keep theirs. */
export const useNewTask = (workbench: Workbench) =>
  newTaskOf(workbench, useStore(spacesOf(workbench), openSpace))
