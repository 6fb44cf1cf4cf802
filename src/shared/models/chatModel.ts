import { isBlank } from '../text/whitespace.ts'
import { findProviderModel, type WithheldModels } from './withheldModels.ts'

interface ChatModel {
  id: string
  enabled?: boolean
  /** "chat" unless it says otherwise. */
  kind?: string
  recommended?: boolean
}

const isChatModel = ({ id, enabled, kind = 'chat' }: ChatModel) =>
  !isBlank(id) && enabled !== false && kind === 'chat'

const preferredModel = <Model extends ChatModel>(models: readonly Model[], preferredId = '') =>
  models.find((model) => model.id === preferredId.trim() && isChatModel(model))

/** The model for a conversation that hasn't chosen one. */
export const defaultChatModel = <Model extends ChatModel>(
  models: readonly Model[],
  preferredId?: string,
): Model | undefined => preferredModel(models, preferredId) ?? models.find(isChatModel) ?? models[0]

/** The id of the model to go on with: the selected one as long as it exists, be it withheld; else a good default. */
export function chooseChatModel(
  selectedId: string,
  models: readonly ChatModel[],
  preferredId?: string,
  withheld?: WithheldModels,
): string {
  const chosen =
    models.find(({ id }) => id === selectedId) ??
    findProviderModel(withheld, selectedId) ??
    preferredModel(models, preferredId) ??
    models.find(({ recommended }) => recommended) ??
    defaultChatModel(models)
  return chosen?.id ?? ''
}
