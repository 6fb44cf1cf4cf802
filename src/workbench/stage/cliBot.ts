/** How far a bot can be, to be translated; its subagents count as tools. */
export const cliBotPhases = [
  ['starting', '启动'],
  ['thinking', '思考'],
  ['tool', '工具 / 子代理'],
  ['writing', '整理回复'],
] as const

/** The place of a phase; one that nobody here knows is shown as the first. */
export function cliBotPhaseAt(phase = '') {
  const shown = phase === 'subagent' || phase === '' ? 'tool' : phase
  const at = cliBotPhases.findIndex(([id]) => id === shown)
  return Math.max(0, at)
}

const engineNames: Readonly<Record<string, string>> = {
  agy: 'Agy CLI',
  codex: 'Codex CLI',
  claude: 'Claude Code',
}

export function cliEngineLabel(engine = '') {
  const name = engine.toLowerCase()
  return Object.hasOwn(engineNames, name) ? engineNames[name]! : engine || 'CLI'
}

export interface TrailEntry {
  at: number
  label: string
}

const longestTrail = 4

/** What a bot has said of itself lately. */
export const withLabel = (trail: readonly TrailEntry[], { at, label }: TrailEntry): readonly TrailEntry[] =>
  trail.at(-1)?.label === label ? trail : [...trail, { at, label }].slice(-longestTrail)
