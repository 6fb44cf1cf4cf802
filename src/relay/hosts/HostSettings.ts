import { isHostReplyError } from '../errors.ts'
import type { Speech } from '../http/Speech.ts'
import type { ControllerLink } from '../link.ts'
import { ChatModelSetting } from './ChatModelSetting.ts'
import { PermissionModes, permissionMode } from './PermissionModes.ts'

export const reasoningEfforts = ['fast', 'standard', 'deep', 'ultra'] as const
export type ReasoningEffort = (typeof reasoningEfforts)[number]

type SettingsLink = Pick<ControllerLink, 'changed' | 'cloudTargets' | 'command' | 'host' | 'hostedEpoch'>
type Config = Record<string, unknown>

const isReasoningEffort = (value: unknown): value is ReasoningEffort =>
  (reasoningEfforts as readonly unknown[]).includes(value)

/** How the assistant of the selected host is set: what the user changes wins until it is saved. */
export class HostSettings {
  readonly permissionMode = permissionMode
  reasoningEffort: ReasoningEffort = 'standard'
  #effortSaves = 0
  /** What the host had before, or has taken since. */
  #savedEffort: ReasoningEffort = 'standard'
  /** Moves with every choice of an effort. */
  #effortRevision = 0
  readonly #permissions: PermissionModes
  readonly #chatModel: ChatModelSetting

  constructor(
    private readonly link: SettingsLink,
    private readonly speech: Pick<Speech, 'hear' | 'revision'>,
  ) {
    this.#permissions = new PermissionModes(link)
    this.#chatModel = new ChatModelSetting(link)
  }

  setPermissionMode = () => this.#permissions.setPermissionMode()
  permissionModeError = () => this.#permissions.permissionModeError()
  resetPermissionModeScope = (dropWrites?: boolean) => this.#permissions.resetPermissionModeScope(dropWrites)
  waitForPermissionModeSave = (host: string) => this.#permissions.waitForPermissionModeSave(host)

  get chatModel() {
    return this.#chatModel.chatModel
  }

  set chatModel(id: string) {
    this.#chatModel.chatModel = id
  }

  setChatModel = (id: string, host?: string) => this.#chatModel.setChatModel(id, host)
  resetChatModel = () => this.#chatModel.resetChatModel()

  /** The catalogue was emptied, and with it every chat model. */
  forgetChatModels() {
    this.#chatModel.resetChatModel()
    this.#chatModel.forgetWrites()
  }

  /** Shows the new value at once. The answer is false when the host refuses it, and the old one shows again. */
  async setReasoningEffort(effort: string): Promise<boolean> {
    const { link } = this
    const { host } = link
    const reasoningEffort = isReasoningEffort(effort) ? effort : 'standard'
    if (!this.#effortSaves) this.#savedEffort = this.reasoningEffort
    this.reasoningEffort = reasoningEffort
    this.#effortSaves++
    const revision = ++this.#effortRevision
    link.changed()
    try {
      await link.command('config.setReasoningEffort', { reasoningEffort })
      this.#savedEffort = reasoningEffort
      return true
    } catch (error) {
      const isRefused = isHostReplyError(error)
      if (isRefused && revision === this.#effortRevision && host === link.host) {
        this.reasoningEffort = this.#savedEffort
        link.changed()
      }
      return !isRefused
    } finally {
      this.#effortSaves--
    }
  }

  /** Takes what the selected host tells of its settings by itself. */
  observeConfig({ reasoningEffort, chatModel, ttsVoice, ttsPlaybackRate }: Config) {
    this.#observeEffort(reasoningEffort)
    this.#chatModel.observe(chatModel)
    this.speech.hear({ ...(ttsVoice !== undefined && { ttsVoice }), ttsPlaybackRate })
    this.link.changed()
  }

  /**
   * To be called before the host is asked for its settings; the answer takes what it replies, save what the user has
   * chosen meanwhile.
   */
  expectConfig() {
    const takeChatModel = this.#chatModel.expectAnswer()
    const effortRevision = this.#effortRevision
    const speechRevision = this.speech.revision
    return ({ reasoningEffort, chatModel, ttsVoice, ttsPlaybackRate }: Config) => {
      if (effortRevision === this.#effortRevision) this.#observeEffort(reasoningEffort)
      takeChatModel(chatModel)
      if (speechRevision === this.speech.revision) this.speech.hear({ ttsVoice, ttsPlaybackRate })
    }
  }

  #observeEffort(effort: unknown) {
    if (isReasoningEffort(effort) && !this.#effortSaves) this.reasoningEffort = effort
  }
}
