/*
 * Boils the input of a tool down to one short line. A rule for the tool's name is asked first; if
 * it returns undefined, the first usual field that is set is tried, and if no text comes of that,
 * the whole input is written as JSON. Clipping comes last, so it applies to all three.
 */
import { filledText } from '#shared/records.ts'
import type { Translate } from '#shared/text/translate.ts'

type Input = Readonly<Record<string, unknown>>
/** An empty text is an answer too; only nothing lets the usual fields speak. */
type Rule = (input: Input, tr: Translate) => string | undefined

const longest = 80
const separator = ' · '
/**
 * The order decides: path wins over command if both are set.
 */
const usualFields = ['path', 'file', 'command', 'pattern', 'query', 'prompt', 'task']

const first =
  (...fields: string[]): Rule =>
  (input) =>
    fields.map((field) => filledText(input[field])).find(Boolean)

/**
 * Values that aren't filled text drop out along with their separator, so 'a', 1 and 'b' give 'a ·
 * b'. If none is left the result is '', which skips the usual fields and leads to the JSON.
 */
const joined = (...values: unknown[]) => values.flatMap((value) => filledText(value) ?? []).join(separator)

const messageToAgent: Rule = ({ agent_id, message, prompt }) => joined(agent_id, message ?? prompt)

const rules: Record<string, Rule> = {
  // Hover and open give hover:open. An empty join becomes undefined, which lets the usual fields
  // speak.
  lsp: ({ operation, path, symbol }) =>
    [filledText(operation), filledText(path) ?? filledText(symbol)].filter(Boolean).join(':') || undefined,
  use_skill: first('name'),
  browser: first('action'),
  computer: first('action'),
  screenshot: first('target', 'url'),
  check_tasks: first('task_id', 'id'),
  cancel_task: first('task_id', 'id'),
  send_agent_message: messageToAgent,
  followup_agent: messageToAgent,
  interrupt_agent: first('agent_id'),
  close_agent: first('agent_id'),
  wait_agents: ({ agent_ids }) => (Array.isArray(agent_ids) ? joined(...agent_ids) : undefined),
  list_agents: (_, tr) => tr('当前会话'),
  delegate_to_colleague: ({ colleague, task }) => joined(colleague, task),
  message_colleague: ({ action, text: words }, tr) =>
    action === 'list' ? tr('看看有哪些同事') : (filledText(words) ?? tr('（只发附件）')),
}

const clip = (summary: string) => (summary.length > longest ? `${summary.slice(0, longest)}…` : summary)

/** What a tool is asked to do, in one line. */
export function toolArgSummary(name: string, input: Input, tr: Translate): string {
  // Looks at own keys only, so a tool named constructor doesn't pick up what objects inherit.
  const rule = Object.hasOwn(rules, name) ? rules[name] : undefined
  // Takes the first value that is set, text or not. A path of 1 beside a command is chosen, isn't
  // text, and so leads to the JSON.
  const usual = usualFields
    .map((field) => input[field])
    .find((value) => value !== undefined && value !== null)
  return clip((rule?.(input, tr) ?? filledText(usual)) || JSON.stringify(input))
}
