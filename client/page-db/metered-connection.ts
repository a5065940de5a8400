declare global {
  interface Navigator {
    readonly connection?: {
      readonly saveData?: boolean;
      readonly type?: string;
      readonly effectiveType?: string;
    };
  }
}

/** Whether the user probably pays by data volume, or has a very slow connection. */
export function isMeteredConnection(): boolean {
  const { saveData, type, effectiveType = '' } = navigator.connection ?? {};
  return saveData === true || type === 'cellular' || ['2g', 'slow-2g'].includes(effectiveType);
}
