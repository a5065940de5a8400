/** The sign-in methods that the service offers. They are the same for all users. */
import { create } from 'zustand';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { errorMessage } from '@/desktop/shared/data';
import { isRecord } from '@/lib/utils/records';

interface Switch {
  readonly enabled: boolean;
}

export interface AuthConfig {
  readonly emailAndPassword: Switch;
  readonly socialProviders: { readonly google?: Switch; readonly github?: Switch };
  readonly captcha: Switch;
  readonly email: { readonly configured: boolean; readonly autoVerify: boolean };
  readonly invitation: { readonly required: boolean };
}

interface AuthConfigState {
  readonly config: AuthConfig | null;
  readonly isLoading: boolean;
  readonly isHydratedFromSSR: boolean;
  readonly error: string | null;
}

interface AuthConfigActions {
  /** Requests the configuration unless it is known. Never rejects. */
  fetchConfig: () => Promise<void>;
  /** Sets a configuration that came with the page, unless one is known. */
  hydrateFromSSR: (config: AuthConfig) => void;
  reset: () => void;
}

const INITIAL_STATE: AuthConfigState = { config: null, isLoading: false, isHydratedFromSSR: false, error: null };

export const useAuthConfigStore = create<AuthConfigState & AuthConfigActions>()((set, get) => ({
  ...INITIAL_STATE,
  fetchConfig: async () => {
    if (get().config || get().isLoading) return;
    set({ isLoading: true, error: null });
    try {
      const response = await universalFetch('/api/auth/config');
      if (!response.ok) throw new Error(`Failed to fetch auth config: ${response.statusText}`);
      set({ config: readAuthConfig(await response.json()), isLoading: false, error: null });
    } catch (error) {
      console.error('Failed to fetch auth config:', error);
      set({ isLoading: false, error: errorMessage(error, 'Failed to fetch auth config') });
    }
  },
  hydrateFromSSR: (config) => {
    if (!get().config) set({ config, isLoading: false, isHydratedFromSSR: true, error: null });
  },
  reset: () => set(INITIAL_STATE),
}));

/** Options that the response leaves out are off. */
function readAuthConfig(body: unknown): AuthConfig {
  const isOn = (...path: readonly string[]) =>
    path.reduce<unknown>((value, key) => (isRecord(value) ? value[key] : undefined), body) === true;
  return {
    emailAndPassword: { enabled: isOn('emailAndPassword', 'enabled') },
    socialProviders: {
      google: { enabled: isOn('socialProviders', 'google', 'enabled') },
      github: { enabled: isOn('socialProviders', 'github', 'enabled') },
    },
    captcha: { enabled: isOn('captcha', 'enabled') },
    email: { configured: isOn('email', 'configured'), autoVerify: isOn('email', 'autoVerify') },
    invitation: { required: isOn('invitation', 'required') },
  };
}

export const useInvitationRequired = () => useAuthConfigStore(({ config }) => config?.invitation.required ?? false);
export const useGoogleSignInEnabled = () =>
  useAuthConfigStore(({ config }) => config?.socialProviders.google?.enabled ?? false);
export const useGitHubSignInEnabled = () =>
  useAuthConfigStore(({ config }) => config?.socialProviders.github?.enabled ?? false);
export const useEmailAuthConfig = () => useAuthConfigStore(({ config }) => config?.email ?? null);
