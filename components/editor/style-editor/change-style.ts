import type { ProcessingOptions } from '@/lib/generator/processing-options';

/** Replaces whole fields of the style. */
export type ChangeStyle = (fields: Partial<ProcessingOptions>) => void;
