import { tr } from '#i18n/locale.ts'
import { outboundCallConfirmOf } from '#shared/calls/proposal.ts'
import { definedFields } from '#shared/definedFields.ts'
import { fieldsOf, filledText } from '#shared/records.ts'
import type { BrowserTakeoverRequest, PermissionRequest, QuestionOption, QuestionRequest } from './asks.ts'

const flagOf = (value: unknown) => value === true || undefined

export function readPermissionRequest(value: unknown): PermissionRequest {
  const { title, toolName, risk, outsideWorkspace } = fieldsOf(value)
  return definedFields({
    title: filledText(title),
    toolName: filledText(toolName),
    ...readAction(value),
    risk: filledText(risk),
    outsideWorkspace: flagOf(outsideWorkspace),
  })
}

/** What the assistant wants to do; a question may tell it, too. */
function readAction(value: unknown) {
  const { description, command, paths } = fieldsOf(value)
  return {
    description: filledText(description),
    command: filledText(command),
    paths: Array.isArray(paths) ? paths.filter((path) => typeof path === 'string') : undefined,
  }
}

export function readQuestionRequest(value: unknown): QuestionRequest {
  const { question, options, multiSelect, allowFreeText, secret, browserTakeover, ...others } =
    fieldsOf(value)
  return definedFields({
    question: filledText(question) ?? filledText(others.title) ?? filledText(others.toolName),
    ...readAction(value),
    ...readChoices((Array.isArray(options) ? options : []).map(readOption), others.outboundCall),
    multiSelect: flagOf(multiSelect),
    allowFreeText: flagOf(allowFreeText),
    secret: flagOf(secret),
    browserTakeover: readTakeover(browserTakeover),
    imageBase64: filledText(others.imageBase64),
    imageMediaType: filledText(others.imageMediaType),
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
  const name = filledText(id)
  return name ? { id: name, url: filledText(url) ?? '', tabId: filledText(tabId) ?? '' } : undefined
}

/** An option without a value is answered with its label, and one without either with its number. */
function readOption(option: unknown, place: number): QuestionOption {
  const { value, label, description } = fieldsOf(option)
  const answer = String(value ?? label ?? place + 1)
  return definedFields({
    value: answer,
    label: filledText(label) ?? answer,
    description: filledText(description),
  })
}
