/*
 * Validates what a host says about the folders of a session. `parseProjectWorkspaceReply` first
 * has the workspace rebuilt by `upgradeProjectWorkspace`, then checks the whole reply against the
 * result. The strict check accepts version 2 alone, so version 1 data must pass through the
 * upgrade before it. Invalid data ends in an exception, not in a partial result.
 */
import { isRecord } from '../records.ts'
import { isBlank } from '../text/whitespace.ts'

export interface ProjectFolder {
  id: string
  path: string
}

/** The folders in which a coding session works. */
interface ProjectWorkspace {
  version: 2
  id: string
  /** Rises with every saved change. */
  revision: number
  /** Names the host's present storage: what comes from an earlier one is out of date. */
  storageGeneration?: string
  folders: readonly ProjectFolder[]
}

/** How a host answers about a session's folders. */
export interface ProjectWorkspaceReply {
  sessionId: string
  workspace: ProjectWorkspace
  /** The session's working directory. */
  cwd: string
  sessionRevision?: number
  storageGeneration?: string
  availability?: readonly { id: string; available: boolean; error?: string }[]
  /** On the receipt of a save, with that save's id. */
  saved?: true
  requestId?: string
}

export const projectWorkspaceMaxFolders = 20

/**
 * An empty text is refused even where no maximum is given. The length is in UTF-16 units.
 */
const isText = (value: unknown, maxLength = Number.POSITIVE_INFINITY): value is string =>
  typeof value === 'string' && value !== '' && value.length <= maxLength

/**
 * Accepts 0 but neither fractions nor numbers beyond the safe integers, where two neighbouring
 * revisions could compare as equal.
 */
const isRevision = (value: unknown) => Number.isSafeInteger(value) && Number(value) >= 0

/**
 * Absent is fine, but an empty generation is an error and isn't read as absent.
 */
const isGeneration = (value: unknown) => value === undefined || isText(value, 256)

const isFolder = (value: unknown): value is ProjectFolder =>
  isRecord(value) &&
  isText(value.id, 128) &&
  isText(value.path, 8192) &&
  !isBlank(value.path) &&
  !/[\0\r\n]/.test(value.path)

export function isProjectWorkspace(value: unknown): value is ProjectWorkspace {
  // The mere presence of `defaultFolderId` makes the workspace invalid, even if its value is
  // undefined.
  if (!isRecord(value) || value.version !== 2 || Object.hasOwn(value, 'defaultFolderId')) return false
  const { id, revision, storageGeneration, folders } = value
  if (!isText(id) || !isRevision(revision) || !isGeneration(storageGeneration)) return false
  if (!Array.isArray(folders) || !folders.length || folders.length > projectWorkspaceMaxFolders) return false
  // `every` must run first: reading `folder.id` from an entry such as null would throw. The set
  // then finds repeated ids, as two folders with the id 'a' leave a size of 1 against a length of
  // 2. Equal paths under different ids pass.
  return folders.every(isFolder) && new Set(folders.map((folder) => folder.id)).size === folders.length
}

class InvalidProjectWorkspaceError extends Error {
  readonly code = 'PROJECT_WORKSPACE_INVALID'

  constructor() {
    super('PROJECT_WORKSPACE_INVALID: Invalid project workspace metadata')
  }
}

/** Brings a workspace of either version to the present one. */
export function upgradeProjectWorkspace(value: unknown): ProjectWorkspace {
  if (!isRecord(value) || (value.version !== 1 && value.version !== 2))
    throw new InvalidProjectWorkspaceError()
  const { id, revision, storageGeneration, folders } = value
  // Copies known fields alone, which sheds `defaultFolderId` and folder names from both versions.
  // Values that can't be copied this way, such as a folder that isn't a record, go through
  // unchanged for the check below to refuse. An absent generation adds no key.
  const workspace = {
    version: 2,
    id,
    revision,
    ...(storageGeneration !== undefined && { storageGeneration }),
    folders: Array.isArray(folders)
      ? folders.map((folder) => (isRecord(folder) ? { id: folder.id, path: folder.path } : folder))
      : folders,
  }
  if (!isProjectWorkspace(workspace)) throw new InvalidProjectWorkspaceError()
  return workspace
}

/**
 * Each entry must name a folder of this very workspace, though not every folder needs an entry; an
 * empty list passes.
 */
const isAvailability = (value: unknown, { folders }: ProjectWorkspace) =>
  Array.isArray(value) &&
  value.every(
    (entry) =>
      isRecord(entry) &&
      folders.some(({ id }) => id === entry.id) &&
      typeof entry.available === 'boolean' &&
      (entry.error === undefined || typeof entry.error === 'string'),
  )

/**
 * Without a `sessionId` argument the reply may belong to any session, as long as it names one.
 */
function isProjectWorkspaceReply(value: unknown, sessionId?: string): value is ProjectWorkspaceReply {
  if (!isRecord(value) || !isProjectWorkspace(value.workspace)) return false
  const { workspace, cwd, sessionRevision, storageGeneration, availability } = value
  return (
    isText(value.sessionId) &&
    (sessionId === undefined || value.sessionId === sessionId) &&
    isText(cwd) &&
    !isBlank(cwd) &&
    (sessionRevision === undefined || isRevision(sessionRevision)) &&
    isGeneration(storageGeneration) &&
    (availability === undefined || isAvailability(availability, workspace))
  )
}

export function parseProjectWorkspaceReply(value: unknown, sessionId?: string): ProjectWorkspaceReply {
  // A bad workspace throws here already, with the code PROJECT_WORKSPACE_INVALID. Other faults,
  // including a reply that isn't a record, reach the general error below. The spread keeps fields
  // that nobody here knows.
  const reply = isRecord(value) && { ...value, workspace: upgradeProjectWorkspace(value.workspace) }
  if (!isProjectWorkspaceReply(reply, sessionId)) throw new Error('Invalid project workspace reply')
  return reply
}
