import type { HostRow } from '../socket/frames.ts'

/** Whether the screen of that computer can be seen and used from afar. */
export const supportsRemoteDesktop = ({ client, device, platform }: HostRow) =>
  client === 'desktop' && (platform === 'win32' || platform === 'darwin') && !device.startsWith('cloud-')
