import brandLogo from '#assets/logo.svg'

export { brandLogo }

/** The logo alone; `alt` names it where no text beside it does. */
export function BrandLogo({ size = 40, alt = '' }: { size?: number; alt?: string }) {
  return <img className="brand-logo" src={brandLogo} alt={alt} width={size} height={size} draggable={false} />
}
