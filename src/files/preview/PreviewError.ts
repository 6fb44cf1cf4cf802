/** Why a file can't be shown, in words for its reader; they are translated where they are drawn. */
export class PreviewError extends Error {
  override readonly name = 'PreviewError'
}

export const damagedFileText = '这个文件打不开,可能已经损坏'
export const tooLargeText = '文件太大，无法预览，请下载后打开'
export const timeOutText = '解析超时'
export const lockedFileText = '这个文件有密码，请用其他应用打开'
export const foreignFormatText = '这种格式在这里看不了，请用其他应用打开'
