/** The system that the installer is for. */
export function PlatformLogo({ windows }: { windows: boolean }) {
  // Drawn in currentColor, so it takes the text colour of the button around it. Hidden from screen
  // readers, because the words beside it name the system.
  return (
    <svg viewBox="0 0 17 17" width={17} height={17} fill="currentColor" aria-hidden>
      {windows ? (
        <path d="M1.5 1.5H8V8H1.5zM9 1.5h6.5V8H9zM1.5 9H8v6.5H1.5zM9 9h6.5v6.5H9z" />
      ) : (
        <path d="M8.7 4.7c1-.8 2.1-1 3-.8 2 .4 3.3 2.2 3.3 4.5 0 3.3-2.2 7.3-4.3 7.3-.8 0-1.3-.5-2.2-.5s-1.4.5-2.2.5C4.2 15.7 2 11.7 2 8.4c0-2.3 1.3-4.1 3.3-4.5 1-.2 2.2.1 3.4.8zM8.4 3.5c0-1.7 1-2.9 2.7-3.2 0 1.8-1 3-2.7 3.2z" />
      )}
    </svg>
  )
}
