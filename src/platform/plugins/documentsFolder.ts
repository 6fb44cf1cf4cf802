import { phoneFolder } from './filesystem.ts'

/** The folder of the app that its user sees in the phone's file manager. */
export interface DocumentsFolder {
  /** The names of the files and folders at its top. */
  list(): Promise<string[]>
  remove(name: string): Promise<void>
}

export function documentsFolder(): DocumentsFolder | undefined {
  const folder = phoneFolder('DOCUMENTS')
  return (
    folder && {
      list: async () => (await folder.list('')).map(({ name }) => name),
      remove: folder.remove,
    }
  )
}
