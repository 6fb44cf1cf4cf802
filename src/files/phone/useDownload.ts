import { useStore } from '#ui/useStore.ts'
import { downloads } from './Downloads.ts'

/** How much of a file has come, in percent, while it is on its way to this phone. */
export const useDownload = (key: string | undefined) =>
  useStore(downloads, ({ running }) => running.find((download) => download.key === key)?.percent)
