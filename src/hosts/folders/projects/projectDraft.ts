import type {
  ProjectWorkspaceSaveRequest,
  ProjectWorkspaceState,
} from '#relay/hosts/ProjectWorkspaceEntry.ts'
import { type ProjectFolder, projectWorkspaceMaxFolders } from '#shared/hosts/projectWorkspace.ts'
import { sameJson } from '#shared/sameJson.ts'

export const projectFoldersMax = projectWorkspaceMaxFolders

/** The folders as the user has them before them, and the state on the computer that they were taken from. */
export interface ProjectDraft {
  folders: readonly ProjectFolder[]
  revision: number
  generation?: string
}

/** What a session without project folders begins with. */
export const firstFolders = (cwd: string): readonly ProjectFolder[] => [{ id: 'root-new', path: cwd }]

/** The folders as the computer has them, or as a session that may get some begins; none when it may not. */
export function draftOf(
  { phase, snapshot }: Pick<ProjectWorkspaceState, 'phase' | 'snapshot'>,
  create: boolean,
  cwd: string,
): ProjectDraft | undefined {
  if (snapshot) {
    const { workspace, storageGeneration: generation } = snapshot
    return { folders: workspace.folders, revision: workspace.revision, generation }
  }
  return phase === 'missing' && create && cwd ? { folders: firstFolders(cwd), revision: 0 } : undefined
}

/** Whether the folders were changed elsewhere since the draft was taken. */
export const isStale = (draft: ProjectDraft, { snapshot }: Pick<ProjectWorkspaceState, 'snapshot'>) =>
  snapshot !== undefined &&
  (snapshot.workspace.revision !== draft.revision || snapshot.storageGeneration !== draft.generation)

const pathsOf = (folders: readonly ProjectFolder[]) => folders.map(({ path }) => path)

/** Whether the computer has these very folders by now. */
export const isSaved = ({ folders }: ProjectDraft, { snapshot }: Pick<ProjectWorkspaceState, 'snapshot'>) =>
  snapshot !== undefined && sameJson(pathsOf(folders), pathsOf(snapshot.workspace.folders))

type Applied = { folders: readonly ProjectFolder[]; error?: never } | { error: string; folders?: never }

/** Adds a folder, or gives the one that is located again another path. */
export function applyFolderPath(
  folders: readonly ProjectFolder[],
  typed: string,
  relocated: string | undefined,
  newId: () => string,
): Applied {
  const path = typed.trim()
  if (!path || /[\r\n\0]/.test(path)) return { error: '请输入有效目录路径' }
  if (folders.some((folder) => folder.id !== relocated && folder.path === path)) {
    return { error: '目录已添加' }
  }
  if (relocated !== undefined) {
    return { folders: folders.map((folder) => (folder.id === relocated ? { ...folder, path } : folder)) }
  }
  if (folders.length >= projectFoldersMax) return { error: '最多添加20个文件夹' }
  return { folders: [...folders, { id: newId(), path }] }
}

export function saveRequest(
  sessionId: string,
  requestId: string,
  { folders, revision, generation }: ProjectDraft,
  cwd: string | undefined,
): ProjectWorkspaceSaveRequest {
  return {
    sessionId,
    requestId,
    expectedRevision: revision,
    ...(generation !== undefined && { expectedGeneration: generation }),
    folders,
    ...(cwd && { create: { cwd } }),
  }
}
