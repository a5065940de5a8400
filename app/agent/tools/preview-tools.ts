// The input schemas of the tools that change the preview's style. `lib/agent/preview-tools.ts` runs them.
import { ICON_SHAPES, SHADOW_TYPES } from '@/lib/generator/processing-options';
import type { ToolSchema } from '@/lib/icon-set/tool-definitions';
import { flag, list, number, oneOf, record, text } from '@/lib/utils/tool-schema';
import type { ToolInput } from './tool-input';

const HEXA = 'Hex color, with or without alpha.';

const place: ToolSchema = { type: 'number', minimum: 1 };
const layerIndex = { ...place, description: 'Counted from the back, starting at 1. Default: the selected layer.' };
const target = { layerId: text(), layerIndex };
const percent = number(0, 100);

const layer = {
  type: oneOf(['solid', 'linear-gradient', 'radial-gradient', 'linear', 'radial']),
  color: text(`The solid color, or the first color of a gradient. ${HEXA}`),
  endColor: text('The last color of a gradient.'),
  stops: list(
    record({ color: text(), position: percent }, undefined, ['color', 'position']),
    'Replaces color and endColor.',
  ),
  angle: number(0, 360),
  positionX: percent,
  positionY: percent,
  shape: oneOf(ICON_SHAPES),
  borderRadius: percent,
  margin: number(0, 100, 'Inset from the edge of the canvas, in percent.'),
  rotation: number(-360, 360),
  offsetX: number(-100, 100),
  offsetY: number(-100, 100),
  clipIcon: flag("The layer's shape clips the icon."),
};

export const PREVIEW_TOOL_INPUTS: readonly ToolInput[] = [
  ['get_background_layers', 'Read the background layers of the preview.', {}],
  [
    'modify_background',
    'Change the fill of a background layer.',
    {
      type: oneOf(['solid', 'linear', 'radial', 'linear-gradient', 'radial-gradient']),
      ...target,
      color: text(`The solid color, or the first color of a gradient. ${HEXA}`),
      endColor: text(),
      angle: number(0, 360),
      positionX: percent,
      positionY: percent,
    },
    ['type'],
  ],
  [
    'add_background_layer',
    'Add a layer to the background.',
    {
      insertIndex: { ...place, description: 'Counted from 1. Default: on top.' },
      select: flag('Default: true.'),
      ...layer,
    },
  ],
  ['update_background_layer', 'Change any property of a background layer.', { ...target, select: flag(), ...layer }],
  ['remove_background_layer', 'Remove a layer.', target],
  [
    'reorder_background_layer',
    'Move a layer within the stack.',
    {
      ...target,
      toIndex: place,
      position: oneOf(['front', 'back', 'forward', 'backward'], 'Ignored if toIndex is given.'),
    },
  ],
  ['select_background_layer', 'Select the layer that the next calls change.', target],
  [
    'adjust_brightness',
    'Make the icon brighter or darker.',
    { value: number(-100, 100, '0 is no change.') },
    ['value'],
  ],
  ['adjust_contrast', "Change the icon's contrast.", { value: number(-100, 100, '0 is no change.') }, ['value']],
  [
    'update_style_editor',
    "Change the icon's size, shape, glass and shadow.",
    {
      iconScale: number(1, 200, 'Percent.'),
      iconShape: oneOf(ICON_SHAPES),
      iconBorderRadius: number(0, 50),
      iconSaturation: number(-100, 100),
      iconOpacity: percent,
      liquidGlassEnabled: flag(),
      liquidGlassIntensity: percent,
      shadowEnabled: flag(),
      shadowType: oneOf(SHADOW_TYPES),
      shadowBlur: number(0, 50),
      shadowOpacity: percent,
      shadowOffsetX: number(-50, 50),
      shadowOffsetY: number(-50, 50),
      shadowColor: text(HEXA),
      shadowAngle: number(0, 360),
      shadowLength: percent,
    },
  ],
  [
    'update_icon_position',
    'Move and turn the icon.',
    { offsetX: number(-100, 100), offsetY: number(-100, 100), rotation: number(-360, 360) },
  ],
];
