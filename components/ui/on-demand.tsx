import { type ComponentType, useEffect, useState } from 'react';
import { useStableCallback } from './use-stable-callback';

/** The code lies on this device. When it can't be had, the host is busy or just starting again. */
const RETRY_DELAYS_MS = [200, 1000, 3000];

async function loadPatiently<Code>(load: () => Promise<Code>): Promise<Code> {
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
 * A part of the page whose code is loaded when it is first shown. React's own `lazy` would hold it back for up to 300 ms
 * after a placeholder has appeared; here all code lies on this device and is there within a frame or two. When it can't
 * be loaded, the nearest error boundary stands in its place.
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
 * A dialog, or what else the page can do without, whose code is loaded when it is first shown. When it can't be loaded,
 * only the dialog closes: what surrounds it keeps all it holds. The next opening tries again.
 */
export function dialogOnDemand<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): ComponentType<Props & DialogProps> {
  return loadWhenShown<Props & DialogProps>(load, undefined, (error, { open = true, onOpenChange, onCancel }) => {
    console.error('A dialog could not be loaded:', error);
    if (!open) return;
    if (onOpenChange) onOpenChange(false);
    else onCancel?.();
    for (const tell of missingCodeListeners) tell();
  });
}

const missingCodeListeners = new Set<() => void>();

/** Calls when something that was to open can't be loaded. Gives what ends it. */
export function onMissingCode(tell: () => void): () => void {
  missingCodeListeners.add(tell);
  return () => missingCodeListeners.delete(tell);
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
      setComponent(() => {
        throw error;
      });
    });
    // Each opening tries again.
    useEffect(() => {
      if (Component) return;
      let isWanted = true;
      loadPatiently(load).then(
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

/** False until something is first opened, then true for good: what was opened once is closed, not thrown away. */
export function useMountOnFirstOpen(isOpen: boolean): boolean {
  const [wasOpen, setWasOpen] = useState(isOpen);
  if (isOpen && !wasOpen) setWasOpen(true);
  return isOpen || wasOpen;
}
