// Tools that change the style and position of the icon and report the changes to the agent.
import { readAgentColor } from '../utils/read-agent-color';
import { readNumber, readShape } from './background-layers';
import type { AgentPreviewState } from './preview-state';
import type { AgentToolOutcome, ToolArguments } from './records';

type Draft = { -readonly [Field in keyof AgentPreviewState]?: AgentPreviewState[Field] };

/** Writes a valid argument to the draft. Returns the text that reports the change, if there is one. */
type StyleArgument = (args: ToolArguments, draft: Draft) => string | undefined;

/** Reported as "label: value" followed by the unit. Without a label, the change isn't reported. */
const argument =
  <Field extends keyof AgentPreviewState>(
    name: string,
    field: Field,
    read: (value: unknown) => AgentPreviewState[Field] | undefined,
    label?: string,
    unit = '',
  ): StyleArgument =>
  (args, draft) => {
    const value = read(args[name]);
    if (value === undefined) return undefined;
    draft[field] = value;
    return label && `${label}: ${describeValue(value)}${unit}`;
  };

const within = (min: number, max: number) => (value: unknown) => readNumber(value, min, max);
const readFlag = (value: unknown) => (typeof value === 'boolean' ? value : undefined);
const readShadowType = (value: unknown) => (value === 'soft' || value === 'long' ? value : undefined);

const STYLE_ARGUMENTS: readonly StyleArgument[] = [
  argument('iconScale', 'iconScale', within(1, 200), 'scale', '%'),
  argument('iconShape', 'iconShape', readShape, 'shape'),
  argument('iconBorderRadius', 'iconBorderRadius', within(0, 50), 'border radius'),
  argument('iconSaturation', 'saturation', within(-100, 100), 'saturation'),
  argument('iconOpacity', 'opacity', within(0, 100), 'opacity', '%'),
  argument('liquidGlassEnabled', 'liquidGlassEnabled', readFlag, 'liquid glass'),
  argument('liquidGlassIntensity', 'liquidGlassIntensity', within(0, 100), 'liquid glass intensity', '%'),
  argument('shadowEnabled', 'shadowEnabled', readFlag, 'shadow'),
  argument('shadowType', 'shadowType', readShadowType, 'shadow type'),
  argument('shadowBlur', 'shadowBlur', within(0, 50)),
  argument('shadowOpacity', 'shadowOpacity', within(0, 100)),
  argument('shadowOffsetX', 'shadowOffsetX', within(-50, 50)),
  argument('shadowOffsetY', 'shadowOffsetY', within(-50, 50)),
  argument('shadowColor', 'shadowColor', readAgentColor, 'shadow color'),
  argument('shadowAngle', 'shadowAngle', within(0, 360)),
  argument('shadowLength', 'shadowLength', within(0, 100)),
];

const POSITION_ARGUMENTS: readonly StyleArgument[] = [
  argument('offsetX', 'offsetX', within(-100, 100), 'X offset'),
  argument('offsetY', 'offsetY', within(-100, 100), 'Y offset'),
  argument('rotation', 'rotation', within(-360, 360), 'rotation', '°'),
];

const updateBy =
  (table: readonly StyleArgument[], intro: string) =>
  (state: AgentPreviewState, args: ToolArguments): { state: AgentPreviewState; result: AgentToolOutcome } => {
    const draft: Draft = {};
    const changes = table.flatMap((write) => write(args, draft) ?? []);
    return {
      state: Object.keys(draft).length > 0 ? { ...state, ...draft } : state,
      result: { success: true, result: { message: `${intro}: ${changes.join(', ') || 'no changes'}`, changes } },
    };
  };

function describeValue(value: unknown): string {
  return typeof value === 'boolean' ? (value ? 'enabled' : 'disabled') : String(value);
}

export const updateStyle = updateBy(STYLE_ARGUMENTS, 'Style updated');
export const updateIconPosition = updateBy(POSITION_ARGUMENTS, 'Position updated');
