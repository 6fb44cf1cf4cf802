import { tr } from '#i18n/locale.ts'
import { outboundCallConfirmOf } from '#shared/calls/proposal.ts'
import { definedFields } from '#shared/definedFields.ts'
import { isRecord } from '#shared/records.ts'
import type { BrowserTakeoverRequest, PermissionRequest, QuestionOption, QuestionRequest } from './asks.ts'

type Fields = Record<string, unknown>

const textOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined)
const flagOf = (value: unknown) => value === true || undefined
const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {})

export function readPermissionRequest(value: unknown): PermissionRequest {
  const { title, toolName, risk, outsideWorkspace } = fieldsOf(value)
  return definedFields({
    title: textOf(title),
    toolName: textOf(toolName),
    ...readAction(value),
    risk: textOf(risk),
    outsideWorkspace: flagOf(outsideWorkspace),
  })
}

/** What the assistant wants to do; a question may tell it, too. */
function readAction(value: unknown) {
  const { description, command, paths } = fieldsOf(value)
  return {
    description: textOf(description),
    command: textOf(command),
    paths: Array.isArray(paths) ? paths.filter((path) => typeof path === 'string') : undefined,
  }
}

export function readQuestionRequest(value: unknown): QuestionRequest {
  const { question, options, multiSelect, allowFreeText, secret, browserTakeover, ...others } =
    fieldsOf(value)
  return definedFields({
    question: textOf(question) ?? textOf(others.title) ?? textOf(others.toolName),
    ...readAction(value),
    ...readChoices((Array.isArray(options) ? options : []).map(readOption), others.outboundCall),
    multiSelect: flagOf(multiSelect),
    allowFreeText: flagOf(allowFreeText),
    secret: flagOf(secret),
    browserTakeover: readTakeover(browserTakeover),
    imageBase64: textOf(others.imageBase64),
    imageMediaType: textOf(others.imageMediaType),
  })
}

/** Nobody agrees here to a call whose number, purpose and first words can't all be shown. */
function readChoices(
  options: readonly QuestionOption[],
  proposal: unknown,
): Pick<QuestionRequest, 'options' | 'outboundCall'> {
  if (!proposal) return { options }
  const outboundCall = outboundCallConfirmOf({ options, outboundCall: proposal })
  if (outboundCall) return { options, outboundCall }
  const description = tr('这里还不能同意拨打，只能拒绝；要同意，请到电脑上确认。')
  return {
    options: options.filter(({ value }) => value !== 'call').map((option) => ({ ...option, description })),
  }
}

function readTakeover(value: unknown): BrowserTakeoverRequest | undefined {
  const { id, url, tabId } = fieldsOf(value)
  const name = textOf(id)
  return name ? { id: name, url: textOf(url) ?? '', tabId: textOf(tabId) ?? '' } : undefined
}

/** An option without a value is answered with its label, and one without either with its number. */
function readOption(option: unknown, place: number): QuestionOption {
  const { value, label, description } = fieldsOf(option)
  const answer = String(value ?? label ?? place + 1)
  return definedFields({ value: answer, label: textOf(label) ?? answer, description: textOf(description) })
}
