/** The user's wish that nothing moves. Plain CSS motion follows it through the tokens' durations. */
export const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)')
