/** The user has pinched the page to look closer: one finger then moves it about, whatever it would do otherwise. */
export function isZoomedIn() {
  // Back at its own size it may be a trace larger.
  return (visualViewport?.scale ?? 1) > 1.01
}
