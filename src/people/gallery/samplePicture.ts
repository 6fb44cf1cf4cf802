/** A wide picture with a circle in its middle and a mark in each corner. */
export function samplePicture(): File {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="1600" height="900">
    <rect width="1600" height="900" fill="#8db4dc"/><circle cx="800" cy="450" r="300" fill="#f7d3b0"/>
    <circle cx="700" cy="400" r="30"/><circle cx="900" cy="400" r="30"/>
    <path d="M650 550q150 120 300 0" fill="none" stroke="#000" stroke-width="20"/>
    <path d="M0 0h120v120H0zM1480 780h120v120h-120z" fill="#d6455d"/></svg>`
  return new File([svg], 'face.svg', { type: 'image/svg+xml' })
}
