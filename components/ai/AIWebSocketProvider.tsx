import type { ReactNode } from 'react';

export interface AIWebSocketProviderProps {
  readonly children: ReactNode;
  readonly debug?: boolean;
}

/** Will follow the user's AI jobs for everything inside. There are none yet. */
export function AIWebSocketProvider({ children }: AIWebSocketProviderProps) {
  return children;
}
