declare global {
  interface Navigator {
    /** Not in all browsers. */
    readonly connection?: {
      readonly saveData?: boolean;
      readonly type?: string;
      readonly effectiveType?: string;
    };
  }
}

/** Whether the user pays for each megabyte, or has hardly any speed to spare. */
export function isMeteredConnection(): boolean {
  const { saveData, type, effectiveType = '' } = navigator.connection ?? {};
  return saveData === true || type === 'cellular' || ['2g', 'slow-2g'].includes(effectiveType);
}
