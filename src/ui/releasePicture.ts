/** Lets go of a picture that was loaded outside the page. Without any address the browser would keep it for ever. */
export function releasePicture(picture: HTMLImageElement) {
  picture.src = ''
}
