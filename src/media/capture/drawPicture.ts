interface Size {
  width: number
  height: number
}

/** What a video shows now, as a JPEG of this size. */
export async function drawPicture(video: HTMLVideoElement, { width, height }: Size, quality: number) {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  canvas.getContext('2d')!.drawImage(video, 0, 0, width, height)
  return new Promise<Blob>((resolve, reject) =>
    canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error('no picture'))), 'image/jpeg', quality),
  )
}
