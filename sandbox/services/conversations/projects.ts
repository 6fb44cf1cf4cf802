/*
 * Keeps the folders a session works in and guards them against saves based on outdated state.
 * `sessions.project.save` stores a project only if the caller names the current revision, then
 * keeps its answer as a receipt under the request id and sends a notification. The session methods
 * read the result through `projectOf` to tell a conversation's working folder.
 */
import type { Computer } from '../../computer/computer.ts'
import { filesOf } from '../../computer/files.ts'
import { type Call, type Methods, Refusal, world } from '../../computer/method.ts'
import { count, listOf, object, optional, params, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import { raiseRevision } from '../models/sessionModels.ts'

const mostFolders = 20

interface Folder {
  id: string
  path: string
}

interface Project {
  sessionId: string
  workspace: { version: 2; id: string; revision: number; storageGeneration: string; folders: Folder[] }
  cwd: string
  sessionRevision: number
  /**
   * The same value as in `workspace`; a save writes both, and compares the caller's generation
   * with this one.
   */
  storageGeneration: string
}

const projectsOf = stateOf((_: Computer) => new Map<string, Project>())

/** What each save was answered, so that a lost answer can be asked for. */
const receiptsOf = stateOf((_: Computer) => new Map<string, object>())

/** Where a coding session works, once it was given folders of its own. */
export const projectOf = (computer: Computer, sessionId: string) => projectsOf(computer).get(sessionId)

/**
 * Looked up anew on each call, so `sessions.project.get` notices a folder that has gone since the
 * save, while a receipt keeps what was true when it was made.
 */
const availability = ({ computer }: Call, { workspace }: Project) =>
  workspace.folders.map(({ id, path }) =>
    filesOf(computer).has(path)
      ? { id, available: true }
      : { id, available: false, error: `没有这个文件夹: ${path}` },
  )

export const projectMethods: Methods = {
  'sessions.project.get': (call) => {
    const { sessionId } = params(call, { sessionId: text, world })
    const project = projectsOf(call.computer).get(sessionId)
    return project ? { ...project, availability: availability(call, project) } : null
  },

  'sessions.project.save': (call) => {
    const request = params(call, {
      sessionId: text,
      requestId: text,
      expectedRevision: count,
      expectedGeneration: optional(text),
      folders: listOf(object({ id: text, path: text })),
      create: optional(object({ cwd: text })),
      world,
    })
    const { computer } = call
    const receipts = receiptsOf(computer)
    const known = receipts.get(request.requestId)
    // Answered before any check, because after a successful save its own `expectedRevision` is
    // outdated and a repeat would be refused as a conflict.
    if (known) return known
    if (request.folders.length === 0 || request.folders.length > mostFolders)
      throw new Refusal(`PROJECT_WORKSPACE_INVALID: 1 to ${mostFolders} folders`)

    const saved = projectsOf(computer).get(request.sessionId)
    if (!saved && !request.create) throw new Refusal('PROJECT_WORKSPACE_MISSING: This session has no project')
    // Without a saved project the revision counts as 0 and the generation isn't compared. With
    // revision 3 saved, only a request that expects 3 and names the right generation passes, and
    // it becomes revision 4.
    const isStale =
      (saved?.workspace.revision ?? 0) !== request.expectedRevision ||
      (saved && request.expectedGeneration !== saved.storageGeneration)
    if (isStale) throw new Refusal('PROJECT_WORKSPACE_CONFLICT: The project was changed elsewhere')

    // Made on the first save and carried over by later ones, so it stays the same while the
    // revision rises.
    const storageGeneration = saved?.storageGeneration ?? `storage-${request.sessionId}`
    // The working folder is the one given in `create`, else the first folder, which the length
    // check above guarantees to exist.
    const project: Project = {
      sessionId: request.sessionId,
      workspace: {
        version: 2,
        id: saved?.workspace.id ?? `session:${request.sessionId}`,
        revision: request.expectedRevision + 1,
        storageGeneration,
        folders: request.folders,
      },
      cwd: request.create?.cwd ?? request.folders[0]!.path,
      sessionRevision: raiseRevision(computer, request.sessionId),
      storageGeneration,
    }
    projectsOf(computer).set(request.sessionId, project)
    const receipt = {
      ...project,
      availability: availability(call, project),
      saved: true,
      requestId: request.requestId,
    }
    receipts.set(request.requestId, receipt)
    // Sent after project and receipt are stored, so whoever asks on this news gets the new state.
    computer.notify('__sessions__', { world: 'code', ...project })
    return receipt
  },

  'sessions.project.receipt': (call) => {
    const { requestId } = params(call, { sessionId: text, requestId: text, world })
    // A refused save leaves no receipt, so null means that no save with this id went through.
    return receiptsOf(call.computer).get(requestId) ?? null
  },
}
