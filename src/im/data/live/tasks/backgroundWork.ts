import type { AgentTaskStatus } from './agentTask.ts'

/** What a colleague does for a group on the side. */
export interface BackgroundWorkGroup {
  colleagueId: string
  name: string
  /** Tasks in the background. */
  background: number
  /** Assistants of its own that are at work. */
  children: number
  cards: readonly AgentTaskStatus[]
}

/** One for each colleague with such work. */
export function buildBackgroundWorkGroups(tasks: readonly AgentTaskStatus[]): readonly BackgroundWorkGroup[] {
  // Of a task that comes twice the later record counts, whatever it says.
  const newest = new Map(
    tasks.flatMap((task) => (task.colleagueId && task.taskId ? [[task.taskId, task] as const] : [])),
  )
  const groups = new Map<string, BackgroundWorkGroup>()
  for (const task of newest.values()) {
    const { backgroundTasks = 0, activeAgents = 0 } = task.backgroundWork ?? {}
    if (task.status !== 'running' || backgroundTasks + activeAgents === 0) continue
    const colleagueId = task.colleagueId!
    const known = groups.get(colleagueId)
    groups.set(colleagueId, {
      colleagueId,
      name: known?.name ?? task.name,
      background: (known?.background ?? 0) + backgroundTasks,
      children: (known?.children ?? 0) + activeAgents,
      cards: [...(known?.cards ?? []), task],
    })
  }
  return [...groups.values()]
}
