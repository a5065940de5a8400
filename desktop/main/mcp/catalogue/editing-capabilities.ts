// Tells agents what they can edit. Returned together with the status and with the editor's state.
import { ICON_SHAPES, LAYER_TYPES } from '@/lib/generator/processing-options';
import { ICONSET_TOOLS } from '@/lib/icon-set/tool-definitions';
import { listFields } from '@/lib/utils/tool-schema';
import { backgroundLayerSchema, processingOptionsSchema } from './schemas';
import { getTools } from './tools';

const describe = (...names: readonly string[]): readonly string[] =>
  names.map((name) => {
    const tool = getTools().find((candidate) => candidate.name === `glimbra_${name}`);
    return `glimbra_${name}: ${tool?.description.split(/(?<=\.) /)[0] ?? ''}`;
  });

const listStyleFields = (names: RegExp) => listFields(processingOptionsSchema).filter((field) => names.test(field));

export const desktopMcpEditingCapabilities = {
  iconsetTools: ICONSET_TOOLS.map(({ name, description }) => `glimbra_${name}: ${description}`),
  materialTools: describe('material_import', 'material_list', 'material_select', 'material_rename', 'material_delete'),
  styleTools: describe(
    'style_get_state',
    'style_update',
    'style_layer_add',
    'style_layer_update',
    'style_layer_reorder',
    'style_layer_delete',
    'style_reset',
  ),
  renderAndExportTools: describe('preview_render', 'export_png', 'export_icon_pack'),
  aiTools: [
    ...describe('ai_list_models'),
    'glimbra_ai_generate: Queue an AI generation batch. One call is one batch/job; numImages is images in that batch, not the number of batches.',
    'glimbra_ai_get_job: Poll an AI job; completed results are at jobs[].images[].image with mimeType, bytes, and base64.',
    'glimbra_ai_repaint / glimbra_ai_edit: Queue AI editing of a synced cloud image by a prompt.',
    ...describe(
      'ai_edit_get_set',
      'ai_edit_select_iteration',
      'ai_edit_delete_iteration',
      'ai_vectorize',
      'vectorize_local',
      'image_edit_basic',
      'ai_segment',
      'ai_segment_get_set',
      'ai_segment_update_layers',
      'ai_segment_render_composite',
      'ai_segment_save_composite',
      'ai_upscale',
    ),
  ],
  editableStyleFields: {
    icon: listStyleFields(/^(?!iconAdjustments|liquidGlass|shadow|backgroundLayers|exportOptions)/),
    adjustments: listStyleFields(/^iconAdjustments/),
    effects: listStyleFields(/^(liquidGlass|shadow)/),
    backgroundLayers: listFields(backgroundLayerSchema).filter((field) => !/\bid$/.test(field)),
    exportOptions: listStyleFields(/^exportOptions/),
    basicEdit: [
      'adjustments.brightness',
      'adjustments.contrast',
      'adjustments.saturation',
      'crop.x/y/size',
      'removeBackground',
      'eraserOperations: floodFill/wand, rectangle, lasso',
    ],
    vectorizeLocal: [
      'colorPrecision',
      'colorDetail',
      'pathPrecision',
      'detailPreservation',
      'cornerSharpness',
      'curveSmoothness',
      'curvePrecision',
      'maxIterations',
      'mode',
      'hierarchical',
    ],
    segmentationLayers: [
      'numLayers',
      'displayOrder',
      'isDeleted visibility toggle',
      'layerIds for composite render/save',
      'orderedLayerIds for custom composite order',
    ],
  },
  valueRanges: {
    iconScale: '0-100',
    iconAdjustments: 'brightness/contrast/saturation 0-200, opacity 0-100',
    shapes: ICON_SHAPES,
    layerTypes: LAYER_TYPES,
    layerMargin: '0-100',
    offsets: '-100..100 percent',
    colors: '#RRGGBBAA',
  },
} as const;
