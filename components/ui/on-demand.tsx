import { type ComponentType, useEffect, useState } from 'react';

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
 * A component whose code is loaded when it is first shown. React's own `lazy` would hold it back for up to 300 ms after
 * a placeholder has appeared; here all code lies on this device and is there within a frame or two.
 */
export function onDemand<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Placeholder?: ComponentType,
): ComponentType<Props> {
  let Loaded: ComponentType<Props> | null = null;

  return function OnDemand(props: Props) {
    const [Component, setComponent] = useState(() => Loaded);
    const [failure, setFailure] = useState<{ readonly error: unknown } | null>(null);
    if (failure) throw failure.error;
    useEffect(() => {
      if (Component) return;
      let isWanted = true;
      loadPatiently(load).then(
        (component) => {
          Loaded = component;
          if (isWanted) setComponent(() => component);
        },
        (error) => {
          if (isWanted) setFailure({ error });
        },
      );
      return () => {
        isWanted = false;
      };
    }, [Component]);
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
