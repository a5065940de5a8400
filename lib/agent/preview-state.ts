// The style that the agent applies to the icons of its conversation. It is independent of the editor's style.
import {
  type BackgroundLayer,
  createDefaultBackgroundLayer,
  type IconShadow,
  type IconShape,
} from '../generator/processing-options';

export interface AgentPreviewState {
  /** Bottom first. */
  readonly backgroundLayers: readonly BackgroundLayer[];
  /** The layer that tools change when they name none. */
  readonly selectedBackgroundLayerId: string | null;
  /** -100 to 100, as are contrast and saturation; 0 changes nothing. */
  readonly brightness: number;
  readonly contrast: number;
  readonly saturation: number;
  /** Percent, as is the scale. */
  readonly opacity: number;
  readonly iconScale: number;
  readonly iconShape: IconShape;
  readonly iconBorderRadius: number;
  readonly liquidGlassEnabled: boolean;
  readonly liquidGlassIntensity: number;
  /** Percent of the icon's side. */
  readonly offsetX: number;
  readonly offsetY: number;
  readonly rotation: number;
  readonly shadowEnabled: boolean;
  readonly shadowType: IconShadow['type'];
  readonly shadowBlur: number;
  readonly shadowOpacity: number;
  readonly shadowOffsetX: number;
  readonly shadowOffsetY: number;
  readonly shadowColor: string;
  readonly shadowAngle: number;
  readonly shadowLength: number;
}

export const DEFAULT_AGENT_PREVIEW_STATE: AgentPreviewState = {
  backgroundLayers: [createDefaultBackgroundLayer()],
  selectedBackgroundLayerId: 'default',
  brightness: 0,
  contrast: 0,
  saturation: 0,
  opacity: 100,
  iconScale: 100,
  iconShape: 'square',
  iconBorderRadius: 0,
  liquidGlassEnabled: false,
  liquidGlassIntensity: 35,
  offsetX: 0,
  offsetY: 0,
  rotation: 0,
  shadowEnabled: false,
  shadowType: 'soft',
  shadowBlur: 10,
  shadowOpacity: 30,
  shadowOffsetX: 0,
  shadowOffsetY: 4,
  shadowColor: '#00000066',
  shadowAngle: 45,
  shadowLength: 45,
};
