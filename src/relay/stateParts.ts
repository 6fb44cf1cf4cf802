import type { ControllerAdapters } from './adapters.ts'
import { HostSettings } from './hosts/HostSettings.ts'
import { ProjectWorkspaceStore } from './hosts/ProjectWorkspaceStore.ts'
import { RelayReads } from './http/RelayReads.ts'
import { Speech } from './http/Speech.ts'
import type { ControllerLink } from './link.ts'
import { HostedCatalogue } from './models/HostedCatalogue.ts'
import { ModelPicks } from './models/ModelPicks.ts'
import { SessionModels } from './models/SessionModels.ts'

export type StateParts = ReturnType<typeof createStateParts>

/**
 * The parts of a controller that keep what the account has and how its hosts are set. Four of them know of models:
 *
 * |                 | which models                                                                   |
 * |-----------------|--------------------------------------------------------------------------------|
 * | `hosted`        | those that the account may use for its credits                                 |
 * | `sessionModels` | that of each session, and that which a host gives to new ones                  |
 * | `picks`         | those of the selected host's own providers; no conversation goes by its `pick` |
 * | `settings`      | the `chatModel`, with which chats without a computer begin                     |
 */
export function createStateParts(link: ControllerLink, adapters: ControllerAdapters) {
  const speech = new Speech(link, adapters)
  const settings = new HostSettings(link, speech)
  const hosted = new HostedCatalogue(link, adapters, {
    cleared: () => settings.forgetChatModels(),
    renewed: () => picks.ensurePick(),
  })
  const sessionModels = new SessionModels(link, {
    hosted: () => hosted.hostedModels,
    local: () => picks.localModels,
  })
  const picks: ModelPicks = new ModelPicks(link, { hosted, sessionModels, settings })
  const projects = new ProjectWorkspaceStore(link)
  const reads = new RelayReads(link, adapters)
  return { hosted, picks, projects, reads, sessionModels, settings, speech }
}
