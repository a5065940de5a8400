import { readAgentColor } from '../utils/read-agent-color';
import { isRecord } from '../utils/records';
import type { ToolArguments } from './records';

/** The first text among a tool's colours that names none. */
export function findBadColor({ color, endColor, shadowColor, stops }: ToolArguments): string | undefined {
  const ofStops = Array.isArray(stops) ? stops.map((stop) => (isRecord(stop) ? stop.color : undefined)) : [];
  return [color, endColor, shadowColor, ...ofStops].find(
    (value): value is string => typeof value === 'string' && value.trim() !== '' && readAgentColor(value) === undefined,
  );
}
