import { nativePlugin } from '../native.ts'

interface DocumentsRequest {
  directory: 'DOCUMENTS'
  path: string
}

interface FilesystemPlugin {
  readdir(request: DocumentsRequest): Promise<{ files: { name: string }[] }>
  deleteFile(request: DocumentsRequest): Promise<unknown>
}

/** The folder of the app that its user sees in the phone's file manager. */
export interface DocumentsFolder {
  /** The names of the files and folders at its top. */
  list(): Promise<string[]>
  remove(name: string): Promise<void>
}

export function documentsFolder(): DocumentsFolder | undefined {
  const plugin = nativePlugin<FilesystemPlugin>('Filesystem')
  return (
    plugin && {
      async list() {
        const { files } = await plugin.readdir({ directory: 'DOCUMENTS', path: '' })
        return files.map(({ name }) => name)
      },
      async remove(name) {
        await plugin.deleteFile({ directory: 'DOCUMENTS', path: name })
      },
    }
  )
}
