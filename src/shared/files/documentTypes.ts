/** What knowledge bases can hold, in the order in which it is shown. */
export const documentTypes = ['pdf', 'doc', 'docx', 'xls', 'xlsx', 'ppt', 'pptx', 'md', 'txt'] as const
export type DocumentType = (typeof documentTypes)[number]

/** What computers take that don't say. */
export const defaultDocTypes: readonly DocumentType[] = ['pdf', 'docx', 'xlsx', 'md', 'txt']

export const docMaxBytes = 64 * 1024 * 1024

/** What a computer takes, by the list that it sent. */
export const allowedDocTypes = (list: unknown): readonly DocumentType[] =>
  Array.isArray(list) ? documentTypes.filter((type) => list.includes(type)) : defaultDocTypes

/** For the filter of a file picker. */
export const docAcceptList = (types: readonly DocumentType[]) => types.map((type) => `.${type}`).join(',')

export const docTypeList = (types: readonly DocumentType[]) =>
  types.map((type) => type.toUpperCase()).join(' / ')

export function hasDocExtension(path: string, types: readonly DocumentType[] = documentTypes): boolean {
  const name = path.split(/[/\\]/).at(-1)!
  const dot = name.lastIndexOf('.')
  const extension = name.slice(dot + 1).toLowerCase()
  return dot > 0 && types.some((type) => type === extension)
}
