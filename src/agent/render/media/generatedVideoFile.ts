/** Under which name and as what a generated video is saved; its name decides where nobody has told its type. */
export function generatedVideoFile(name: string, known?: string) {
  const mediaType =
    known ?? (/\.webm$/i.test(name) ? 'video/webm' : isMov(name) ? 'video/quicktime' : 'video/mp4')
  const extension = mediaType.includes('webm')
    ? 'webm'
    : mediaType.includes('quicktime') || isMov(name)
      ? 'mov'
      : 'mp4'
  return { fileName: `${name.replace(/\.[^.]*$/, '') || 'generated-video'}.${extension}`, mediaType }
}

const isMov = (name: string) => /\.mov$/i.test(name)
