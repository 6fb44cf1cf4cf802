import { createRoot } from 'react-dom/client'
import type { PickerOptions } from '../options/pickerOptions.ts'
import { cancelledResult, type PickerResult } from '../PickerResult.ts'
import { MediaPickerRoot } from './MediaPickerRoot.tsx'
import { PickerErrorBoundary } from './PickerErrorBoundary.tsx'
import type { PickerDeps } from './pickerDeps.ts'
import styles from './showPicker.module.css'

/** Lays the picker over every page. It settles with the result while the picker still slides away. */
export function showPicker(options: PickerOptions, deps: PickerDeps): Promise<PickerResult> {
  const layer = document.createElement('div')
  layer.className = styles.layer!
  document.body.append(layer)
  const root = createRoot(layer)
  const remove = () =>
    setTimeout(() => {
      root.unmount()
      layer.remove()
    })

  return new Promise((resolve) => {
    let settled = false
    const settle = (result: PickerResult) => {
      settled = true
      resolve(result)
    }
    const close = () => {
      settle(cancelledResult(options))
      remove()
    }
    root.render(
      <PickerErrorBoundary isSettled={() => settled} onClose={close}>
        <MediaPickerRoot config={options} deps={deps} onResult={settle} onGone={remove} />
      </PickerErrorBoundary>,
    )
  })
}
