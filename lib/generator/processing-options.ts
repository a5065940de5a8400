/** The style that turns a source image into an icon. */

/** Rendered as a squircle when a record holds any other text. */
export type IconShape = 'square' | 'rounded' | 'circle' | 'squircle';

/** Percentages of the canvas side. */
export interface PercentPoint {
  readonly x: number;
  readonly y: number;
}

/** Percentages; 100 leaves the image as it is. */
export interface IconAdjustments {
  readonly brightness: number;
  readonly contrast: number;
  readonly saturation: number;
  readonly opacity: number;
}

export interface LiquidGlassOptions {
  readonly enabled: boolean;
  readonly intensity: number;
}

export interface IconShadow {
  readonly enabled: boolean;
  readonly type: 'soft' | 'long';
  /** Pixels of a 400-pixel canvas, as are the offsets. */
  readonly blur: number;
  readonly offsetX: number;
  readonly offsetY: number;
  readonly opacity: number;
  /** Direction of a long shadow in degrees: 0 points right, 90 down. */
  readonly angle: number;
  /** Percent of the way from the icon's centre to the edge of the canvas. */
  readonly length: number;
  readonly color: string;
}

export type ExportScale = 1 | 2 | 3 | 4;

export interface IconExportOptions {
  readonly enableSharpening: boolean;
  readonly scales: readonly ExportScale[];
  readonly formats: readonly ('png' | 'webp')[];
  readonly pngQuantize: boolean;
}

export interface GradientStop {
  readonly id: string;
  readonly color: string;
  /** Percent along the gradient. */
  readonly position: number;
}

export interface BackgroundLayer {
  readonly id: string;
  readonly type: 'solid' | 'linear-gradient' | 'radial-gradient';
  readonly color: string;
  readonly stops?: readonly GradientStop[];
  readonly angle?: number;
  /** Centre of a radial gradient. */
  readonly position?: PercentPoint;
  readonly shape: IconShape;
  readonly borderRadius: number;
  readonly margin: number;
  readonly rotation: number;
  readonly offset?: PercentPoint;
  /** The icon is cut to this layer's shape. */
  readonly clipIcon: boolean;
  readonly visible: boolean;
}

/** Colours are written `#RRGGBBAA`. */
export interface ProcessingOptions {
  /** Percent of the size at which the image just fits the canvas. */
  readonly iconScale: number;
  readonly iconAdjustments: IconAdjustments;
  readonly iconShape: IconShape;
  /** Corner radius of a rounded icon, in percent of its side. */
  readonly iconBorderRadius: number;
  readonly iconRotation: number;
  readonly iconOffset: PercentPoint;
  readonly liquidGlass: LiquidGlassOptions;
  readonly shadow: IconShadow;
  readonly exportOptions: IconExportOptions;
  /** The first one lies at the bottom. */
  readonly backgroundLayers: readonly BackgroundLayer[];
}
