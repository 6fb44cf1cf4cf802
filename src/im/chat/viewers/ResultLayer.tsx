/*
 * Shows the shared result of a layer in the workbench's preview until it is closed.
 */
import { ResultSharePreview } from '#workbench/results/sharing/ResultSharePreview.tsx'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'

export const ResultLayer = ({ layer: { share }, onClose }: LayerProps<'result'>) => (
  <ResultSharePreview share={share} onClose={onClose} />
)
