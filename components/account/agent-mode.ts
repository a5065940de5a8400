/** Whether this build has the agent workspace: `VITE_GLIMBRA_AGENT_MODE=true npm run build`. */
export function isAgentModeEnabled(_surface: 'desktop' | 'web'): boolean {
  const setting: unknown = import.meta.env.VITE_GLIMBRA_AGENT_MODE;
  return typeof setting === 'string' && setting.trim().toLowerCase() === 'true';
}
