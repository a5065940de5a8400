import { readAgentColor } from '../utils/read-agent-color';
import { isRecord } from '../utils/records';
import type { ToolArguments } from './records';

/** Returns the first of a tool's colour arguments that isn't a valid colour. */
export function findBadColor({ color, endColor, shadowColor, stops }: ToolArguments): string | undefined {
  const stopColors = Array.isArray(stops) ? stops.map((stop) => (isRecord(stop) ? stop.color : undefined)) : [];
  return [color, endColor, shadowColor, ...stopColors].find(
    (value): value is string => typeof value === 'string' && value.trim() !== '' && readAgentColor(value) === undefined,
  );
}
