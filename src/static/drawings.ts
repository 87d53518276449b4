export interface IconBackground {
  shape: 'disc' | 'tile'
  color: string
}

/** An icon of `lucide-static`, shown in `size` × `size` px. */
export interface IconDrawing {
  icon: string
  size: number
  color: string
  /** Closed shapes are filled, not only outlined. */
  solid?: boolean
  background?: IconBackground
  /** Keeps a white icon legible on any photo or video. */
  shadow?: boolean
}

/** A drawing in `art/`, shown in `width` × `height` px. */
export interface ArtDrawing {
  art: string
  width: number
  height: number
  /** Replaces `currentColor`. */
  color?: string
  /** Drawn pixels per CSS px. Soft backgrounds need fewer than icons. */
  density?: number
}

/** A drawn person, in place of a photo. */
export interface PortraitDrawing {
  portrait: Portrait
  size: number
}

export interface Portrait {
  background: string
  skin: string
  hair: string
  cut: 'short' | 'bob' | 'bun' | 'long' | 'curly' | 'parted'
  clothes: string
  glasses?: boolean
}

export type Drawing = IconDrawing | ArtDrawing | PortraitDrawing

type IconOptions = Omit<Partial<IconDrawing>, 'icon' | 'color' | 'size'>

export const icon = (name: string, color: string, size = 24, options: IconOptions = {}): IconDrawing => ({
  icon: name,
  color,
  size,
  ...options,
})

export const onDisc = (name: string, color: string, background: string, size = 24): IconDrawing =>
  icon(name, color, size, { background: { shape: 'disc', color: background } })

export const onTile = (name: string, color: string, background: string, size = 48): IconDrawing =>
  icon(name, color, size, { background: { shape: 'tile', color: background } })

export const art = (
  name: string,
  width: number,
  height = width,
  options: Omit<Partial<ArtDrawing>, 'art' | 'width' | 'height'> = {},
): ArtDrawing => ({ art: name, width, height, ...options })

export const portrait = (looks: Portrait, size = 104): PortraitDrawing => ({ portrait: looks, size })
