/*
 * Gives the sheet one ContentFiles for as long as it is mounted, so ids from a failed try serve
 * the next. A ctl, host or payload that changes later doesn't reach it.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { ContentFiles } from './ContentFiles.ts'
import type { ForwardPayload } from './payload.ts'

/** The files that the open sheet sends on. */
export function useContentFiles(ctl: MultiNodeController, host?: string, payload?: ForwardPayload) {
  const tr = useTr()
  const confirm = useConfirm()
  const mayTellPlace = () =>
    confirm({ message: tr('视频里有拍摄地点，对方也能看到。'), confirmText: tr('转发') })
  return useState(() => new ContentFiles(ctl, host, payload ?? { origin: '', text: '' }, mayTellPlace))[0]
}
