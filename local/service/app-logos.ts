/** Simple drawn signs in the place of the apps' own logos. */
const shapes = {
  letter: 'M3 4h18a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2H3a2 2 0 0 1-2-2V6q0-2 2-2m1 3v2.5l8 5 8-5V7l-8 5z',
  day: 'M4 2h16a2 2 0 0 1 2 2v3H2V4q0-2 2-2M2 9h20v11a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2zm10 3a3 3 0 1 0 0 6 3 3 0 0 0 0-6',
  page: 'M6 1h12a2 2 0 0 1 2 2v18a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2V3q0-2 2-2m2 6v2h8V7zm0 4v2h8v-2zm0 4v2h5v-2z',
  table:
    'M4 2h16a2 2 0 0 1 2 2v16a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V4q0-2 2-2m1 7v4h5V9zm7 0v4h7V9zm-7 6v4h5v-4zm7 0v4h7v-4z',
  folder: 'M1 6a2 2 0 0 1 2-2h6l3 3h9a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H3a2 2 0 0 1-2-2z',
  dots: 'M12 1a5 5 0 1 1 0 10 5 5 0 0 1 0-10M6 13a5 5 0 1 1 0 10 5 5 0 0 1 0-10m12 0a5 5 0 1 1 0 10 5 5 0 0 1 0-10',
  steps: 'M2 22v-6h5v-5h5V6h5V2h5v20z',
  diamond: 'M12 1l11 11-11 11L1 12z',
}

export type LogoShape = keyof typeof shapes

/**
 * Puts the colour into the markup as it stands, so callers pass a finished CSS colour such as
 * "#2b6cb0".
 */
export function drawLogo(shape: LogoShape, colour: string) {
  // With "evenodd", an outline inside another one cuts a hole, as the lines of text in "page" do,
  // whichever way round it is drawn.
  const path = `<path fill="${colour}" fill-rule="evenodd" d="${shapes[shape]}"/>`
  // The view box matches the 24 by 24 grid of the paths. Without a width or height, the picture
  // takes its size from where it is shown.
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24">${path}</svg>`
}
