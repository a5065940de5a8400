import { type ComponentType, useEffect, useState } from 'react';
import { useStableCallback } from './use-stable-callback';

/** On the desktop, the code is on this device. If it can't be loaded, the host is busy or restarting. */
const RETRY_DELAYS_MS = [200, 1000, 3000];

async function loadWithRetries<Code>(load: () => Promise<Code>): Promise<Code> {
  for (const delay of RETRY_DELAYS_MS) {
    try {
      return await load();
    } catch {
      await new Promise((resolve) => setTimeout(resolve, delay));
    }
  }
  return load();
}

/**
 * A component whose code is loaded when first shown. React's `lazy` would delay it by up to 300 ms after a placeholder;
 * local code loads within a frame or two. If loading fails, the nearest error boundary replaces it.
 */
export function onDemand<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Placeholder?: ComponentType,
): ComponentType<Props> {
  return loadWhenShown(load, Placeholder);
}

interface DialogProps {
  readonly open?: boolean;
  readonly onOpenChange?: (open: boolean) => void;
  readonly onCancel?: () => void;
}

/**
 * A dialog, or another optional part of the page, whose code is loaded when it is first shown. If loading fails, only
 * the dialog closes, and the page around it keeps its state. The next opening tries again.
 */
export function dialogOnDemand<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): ComponentType<Props & DialogProps> {
  return loadWhenShown<Props & DialogProps>(load, undefined, (error, { open = true, onOpenChange, onCancel }) => {
    console.error('Failed to load a dialog:', error);
    if (!open) return;
    if (onOpenChange) onOpenChange(false);
    else onCancel?.();
    reportMissingCode();
  });
}

const missingCodeListeners = new Set<() => void>();

function reportMissingCode(): void {
  for (const listener of missingCodeListeners) listener();
}

/** Calls `listener` when a component can't be loaded. Returns a function that unsubscribes. */
export function onMissingCode(listener: () => void): () => void {
  missingCodeListeners.add(listener);
  return () => missingCodeListeners.delete(listener);
}

function loadWhenShown<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Placeholder: ComponentType | undefined,
  onFailure?: (error: unknown, props: Props) => void,
): ComponentType<Props> {
  let Loaded: ComponentType<Props> | null = null;

  return function OnDemand(props: Props) {
    const [Component, setComponent] = useState(() => Loaded);
    const isOpen = 'open' in props && props.open;
    const report = useStableCallback((error: unknown) => {
      if (onFailure) return onFailure(error, props);
      reportMissingCode();
      setComponent(() => {
        throw error;
      });
    });
    // Each opening tries again.
    useEffect(() => {
      if (Component) return;
      let isWanted = true;
      loadWithRetries(load).then(
        (component) => {
          Loaded = component;
          if (isWanted) setComponent(() => component);
        },
        (error) => {
          if (isWanted) report(error);
        },
      );
      return () => {
        isWanted = false;
      };
    }, [Component, isOpen, report]);
    if (Component) return <Component {...props} />;
    return Placeholder ? <Placeholder /> : null;
  };
}

/** Becomes true when something first opens, and stays true: after closing, it remains mounted. */
export function useMountOnFirstOpen(isOpen: boolean): boolean {
  const [wasOpen, setWasOpen] = useState(isOpen);
  if (isOpen && !wasOpen) setWasOpen(true);
  return isOpen || wasOpen;
}
