import type { Computer } from '../../computer/computer.ts'
import { stateOf } from '../../core/stateOf.ts'
import { hostedProvider, settingsOf } from './settings.ts'

interface SessionModel {
  providerId: string
  model: string
  /** Rises with every choice. */
  revision: number
}

const defaultOf = (computer: Computer): SessionModel => {
  const { defaultProviderId, hostedModel, defaultModel } = settingsOf(computer)
  const model = defaultProviderId === hostedProvider ? hostedModel : defaultModel
  return { providerId: defaultProviderId, model: model ?? '', revision: 0 }
}

/** The assistant has one model for all of its sessions. */
export const workspaceModel = stateOf(defaultOf)

const codeModels = stateOf((_: Computer) => new Map<string, SessionModel>())

/** The model of a coding session: the computer's default until one was chosen. */
export const codeModel = (computer: Computer, sessionId: string) =>
  codeModels(computer).get(sessionId) ?? defaultOf(computer)

export function chooseCodeModel(computer: Computer, sessionId: string, choice: SessionModel) {
  codeModels(computer).set(sessionId, choice)
}

/** Beyond what an earlier run of the sandbox reached: phones refuse what looks older than their own copy. */
const firstRevision = Math.floor(Date.now() / 1000)

/** The counter that all changes of one session share: its messages, its title, its model, its project. */
const revisionsOf = stateOf((_: Computer) => new Map<string, number>())

export const revisionOf = (computer: Computer, sessionId: string) =>
  revisionsOf(computer).get(sessionId) ?? firstRevision

export function raiseRevision(computer: Computer, sessionId: string) {
  const revision = revisionOf(computer, sessionId) + 1
  revisionsOf(computer).set(sessionId, revision)
  return revision
}
