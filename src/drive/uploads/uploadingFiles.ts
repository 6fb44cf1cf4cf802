import { ValueStore } from '#platform/ValueStore.ts'

/** Files on their way to the drive, by account and upload: the next run of the app goes on with them. */
export const uploadingFiles = new ValueStore('tovra-drive-uploading', 'files', (value) =>
  value instanceof File ? value : undefined,
)

/** Whoever signs out has ended them. */
export const forgetUploadingFiles = ({ username }: { username: string }) =>
  uploadingFiles.deleteAll(`${username}/`)
