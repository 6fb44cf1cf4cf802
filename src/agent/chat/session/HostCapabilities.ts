import { sessionsDeltaGate } from '#agent/mirror/sessionsDeltaGate.ts'
import { imageRefLimit } from '#shared/media/imageRef.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { SkillCommand } from './slashCommands.ts'

const fewestImages = 5
const usualImages = 40
const answerMs = 8000

interface CapabilitiesView {
  /** Commands of the computer's skills. */
  skillCommands: readonly SkillCommand[]
}

/** What the computer can do. */
export class HostCapabilities extends Store<CapabilitiesView> {
  #images: ReturnType<typeof readImageSupport> | undefined
  #skillRequest = 0

  constructor(private readonly binding: ConversationBinding) {
    super({ skillCommands: [] })
  }

  /** Whether it sends only what changed in a transcript. */
  takesDeltas = () => sessionsDeltaGate(this.binding.ctl, this.binding.host, this.binding.world)

  /** Whether it takes images as they are, unknown when it doesn't answer. What it answered is remembered. */
  async checkImageSupport(): Promise<boolean | undefined> {
    if (!this.#images) {
      const info = await this.binding.hostCommand('system.info', {}, answerMs).catch(() => undefined)
      if (!isRecord(info)) return undefined
      this.#images = readImageSupport(info)
    }
    return this.#images.isSupported
  }

  /** Whether it takes images as they are, as far as that is known already. */
  get takesOriginals() {
    return this.#images?.isSupported
  }

  /** How many images one message may have, or may turn out to have. */
  imageLimit = () => this.#images?.limit ?? usualImages

  /** Reads the commands of skills that are switched on for this world; the first skill with a command has it. */
  async readSkillCommands() {
    const request = ++this.#skillRequest
    this.change({ skillCommands: [] })
    const reply = await this.binding.ctl.skillsList(this.binding.host).catch(() => null)
    if (request !== this.#skillRequest) return
    const commands = new Map<string, SkillCommand>()
    for (const skill of reply?.skills ?? []) {
      for (const command of commandsOf(skill, this.binding.world)) {
        const name = command.cmd.toLowerCase()
        if (!commands.has(name)) commands.set(name, command)
      }
    }
    this.change({ skillCommands: [...commands.values()] })
  }
}

function readImageSupport({
  imageAttachmentsVersion,
  imageAttachmentMaxCount: most,
}: Record<string, unknown>) {
  const isSupported = imageAttachmentsVersion === 1
  const told = Number.isSafeInteger(most) && Number(most) > 0 ? Number(most) : usualImages
  return { isSupported, limit: isSupported ? Math.min(told, imageRefLimit) : fewestImages }
}

function commandsOf(skill: unknown, world: string): SkillCommand[] {
  if (!isRecord(skill) || typeof skill.name !== 'string') return []
  const { name, commands, enabledWorlds } = skill
  if (!Array.isArray(enabledWorlds) || !enabledWorlds.includes(world) || !Array.isArray(commands)) return []
  return commands
    .filter(isRecord)
    .flatMap(({ cmd, desc }) =>
      typeof cmd === 'string' && cmd
        ? [{ cmd, desc: typeof desc === 'string' ? desc : '', skill: name }]
        : [],
    )
}
