/*
 * Opens the picker as a layer and turns its course into a promise. A result settles the promise
 * while the layer stays up until onGone; closing through the error sheet or the layer settles as
 * cancelled and removes it at once.
 */
import { openLayer } from '../../layer/openLayer.ts'
import type { PickerOptions } from '../options/pickerOptions.ts'
import { cancelledResult, type PickerResult } from '../PickerResult.ts'
import { MediaPickerRoot } from './MediaPickerRoot.tsx'
import { PickerErrorBoundary } from './PickerErrorBoundary.tsx'
import type { PickerDeps } from './pickerDeps.ts'

/** Lays the picker over every page. It settles with the result while the picker still slides away. */
export const showPicker = (
  options: PickerOptions,
  deps: PickerDeps,
  openedAt: number,
): Promise<PickerResult> =>
  new Promise((resolve) => {
    // Read through a function, so the error boundary sees the current value without a new render.
    let settled = false
    const settle = (result: PickerResult) => {
      settled = true
      resolve(result)
    }
    const close = () => {
      // A promise keeps its first result, so this changes nothing if one was already given.
      settle(cancelledResult(options))
      remove()
    }
    const remove = openLayer(
      <PickerErrorBoundary isSettled={() => settled} onClose={close}>
        <MediaPickerRoot
          config={options}
          deps={deps}
          openedAt={openedAt}
          onResult={settle}
          onGone={() => remove()}
        />
      </PickerErrorBoundary>,
      close,
    )
  })
