/** What the agent did with a tool, as a line of its texts tells it. */
export interface ToolStep {
  name: string
  /** What it was used on, in short. */
  detail?: string
}

const toolStepPattern = /^\[工具\] (\S+)(?: `(.*)`)?$/

const detailFields = [
  'command',
  'file_path',
  'notebook_path',
  'pattern',
  'url',
  'query',
  'description',
  'prompt',
  'path',
] as const
const longestDetail = 160

/** The line for one use of a tool. */
export function toolStepLine(name: string, input: Readonly<Record<string, unknown>>) {
  const given = detailFields
    .map((field) => input[field])
    .find((value): value is string => typeof value === 'string' && value.trim() !== '')
  const detail = given?.replace(/\s+/g, ' ').trim()
  if (!detail) return `[工具] ${name}`
  const short = detail.length > longestDetail ? `${detail.slice(0, longestDetail - 1)}…` : detail
  return `[工具] ${name} \`${short.replaceAll('`', "'")}\``
}

function readToolStep(line: string): ToolStep | undefined {
  const [, name, detail] = toolStepPattern.exec(line.trim()) ?? []
  return name === undefined ? undefined : { name, ...(detail && { detail }) }
}

const filledLines = (text: string) => text.split('\n').filter((line) => line.trim() !== '')

export function isAllToolSteps(text: string) {
  const lines = filledLines(text)
  return lines.length > 0 && lines.every(readToolStep)
}

/** A text in its order: steps that follow each other, and what is said between them. */
export function stepsAndTexts(text: string): (ToolStep[] | string)[] {
  const parts: (ToolStep[] | string)[] = []
  let lines: string[] = []
  const endText = () => {
    const said = lines.join('\n')
    if (said.trim()) parts.push(said)
    lines = []
  }
  for (const line of text.split('\n')) {
    const step = readToolStep(line)
    if (!step) {
      lines.push(line)
      continue
    }
    endText()
    const last = parts.at(-1)
    if (Array.isArray(last)) last.push(step)
    else parts.push([step])
  }
  endText()
  return parts
}
