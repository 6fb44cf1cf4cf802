import type { CallVideoConfig, CameraFacing } from './callCamera.ts'

/** The camera on that side of the phone. A computer's camera is on none, so there any will do. */
export async function openCamera(facing: CameraFacing, { width, height, fps }: CallVideoConfig) {
  const open = (facingMode: ConstrainDOMString) =>
    navigator.mediaDevices.getUserMedia({
      audio: false,
      video: { facingMode, width: { ideal: width }, height: { ideal: height }, frameRate: { ideal: fps } },
    })
  try {
    return await open({ exact: facing })
  } catch (error) {
    if ((error as Error).name !== 'OverconstrainedError') throw error
    return open({ ideal: facing })
  }
}
