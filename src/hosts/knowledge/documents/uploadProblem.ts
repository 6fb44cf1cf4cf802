/*
 * Decides whether a picked file may go into a folder of a library. The checks run in a fixed order
 * and the first that fails gives the message; undefined means that none did.
 */
import { fillPlaceholders, tr } from '#i18n/locale.ts'
import {
  type DocumentType,
  defaultDocTypes,
  docMaxBytes,
  docTypeList,
  hasDocExtension,
} from '#shared/files/documentTypes.ts'
import { normalizeRelativePath } from '#shared/files/paths.ts'

export const noFolderUpload = '这台电脑版本过旧，暂不支持上传到文件夹。请更新电脑端，或返回知识库根目录上传。'

interface Place {
  inboxDir: string
  folder: string
  hasFolders: boolean
  types: readonly DocumentType[]
}

export const pathInLibrary = (folder: string, name: string) => (folder ? `${folder}/${name}` : name)

/** Why a file can't become a document there, translated. */
export function uploadProblem(file: Pick<File, 'name' | 'size'>, place: Place): string | undefined {
  const { inboxDir, folder, hasFolders, types } = place
  if (!hasDocExtension(file.name, types)) {
    // A format the app knows beyond the default ones gets the advice to update: a.pptx does while
    // the computer offers just the defaults, whereas a.zip gets the list of what it takes.
    if (hasDocExtension(file.name) && !hasDocExtension(file.name, defaultDocTypes))
      return tr('当前电脑不支持此文件格式，请更新电脑端以启用 DOC / XLS / PPT / PPTX。')
    return fillPlaceholders(tr('不支持此文件格式。可上传：{formats}'), {
      formats: docTypeList(types) || tr('暂无'),
    })
  }
  if (file.size > docMaxBytes) return tr('文件太大（上限 64MB）')
  if (!inboxDir) return tr('那台电脑版本过旧,还不支持手机上传(升级后重进本页)')
  if (folder && !hasFolders) return tr(noFolderUpload)
  if (!normalizeRelativePath(pathInLibrary(folder, file.name))) return tr('文件名无效，请重命名后再上传。')
}
