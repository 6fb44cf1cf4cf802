import { allowedDocTypes, type DocumentType } from '#shared/files/documentTypes.ts'
import { fileEntryName, normalizeRelativePath } from '#shared/files/paths.ts'
import { countOf, fieldsOf, filledText } from '#shared/records.ts'

export interface KnowledgeDocument {
  id: string
  /** What it is called in its folder. */
  name: string
  /** Its place in the library, where that has folders. */
  path?: string
  /** The folder that holds it; empty for the library itself. */
  folder: string
  status: 'ready' | 'parsing' | 'needs-env' | 'error'
  /** What the computer has to say of it. */
  error?: string
  pages: number
  chunks: number
}

export interface KnowledgeDocsReply {
  docs: readonly KnowledgeDocument[]
  /** The computer keeps folders. */
  hasFolders: boolean
  readsScans: boolean
  readsOfficePictures: boolean
  /** What can be uploaded. */
  types: readonly DocumentType[]
  /** What the computer reads documents with. */
  environment: { status: 'ready' | 'preparing' | 'error'; error?: string }
}

function readDocument(value: unknown): KnowledgeDocument[] {
  const { id, filename, relativePath, status, error, pages, chunks } = fieldsOf(value)
  const key = filledText(id)
  if (!key) return []
  const path = normalizeRelativePath(relativePath)
  const isKnown = status === 'ready' || status === 'parsing' || status === 'needs-env'
  return [
    {
      id: key,
      name: fileEntryName({ relativePath, filename: filledText(filename) ?? key }),
      ...(path && { path }),
      folder: path?.slice(0, Math.max(0, path.lastIndexOf('/'))) ?? '',
      status: isKnown ? status : 'error',
      ...(filledText(error) && { error: String(error) }),
      pages: countOf(pages),
      chunks: countOf(chunks),
    },
  ]
}

export function readDocuments(reply: unknown): KnowledgeDocsReply {
  const { docs, features, environment } = fieldsOf(reply)
  const { relativePaths, autoPdfOcr, autoOfficeOcr, supportedDocKinds } = fieldsOf(features)
  const { status, error } = fieldsOf(environment)
  return {
    docs: (Array.isArray(docs) ? docs : []).flatMap(readDocument),
    hasFolders: relativePaths === true,
    readsScans: autoPdfOcr === true,
    readsOfficePictures: autoOfficeOcr === true,
    types: allowedDocTypes(supportedDocKinds),
    environment: {
      status: status === 'preparing' || status === 'error' ? status : 'ready',
      ...(filledText(error) && { error: String(error) }),
    },
  }
}

/** Those whose name or place has the text in it. */
export function findDocuments(docs: readonly KnowledgeDocument[], text: string) {
  const wanted = text.trim().toLocaleLowerCase()
  return docs.filter(({ name, path = '' }) => `${name} ${path}`.toLocaleLowerCase().includes(wanted))
}
