import { describe, expect, test } from 'vitest';
import { BRIDGE_TABLE } from './channels';
import type { Operation } from './operations';

const operations = Object.entries(BRIDGE_TABLE).flatMap(([group, rows]) =>
  Object.entries<Operation>(rows).map(([name, operation]) => ({ ...operation, name: `${group}.${name}` })),
);

const channels = operations.flatMap((operation) =>
  operation.kind === 'request' ? [operation.channel, operation.resultChannel] : [operation.channel],
);

describe('the channel table', () => {
  test('gives each operation its own channel', () => {
    const shared = channels.filter((channel, index) => channels.indexOf(channel) !== index);
    expect(shared).toEqual([]);
  });

  test('names new channels after their operation', () => {
    const kebab = (name: string) => name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
    const older = operations.filter(({ name, channel }) => {
      const [group = '', operation = ''] = name.split('.');
      return channel !== `desktop:${kebab(group)}:${kebab(operation).replace(/^on-/, '')}`;
    });
    expect(older.map(({ name, channel }) => `${name} ${channel}`)).toMatchInlineSnapshot(`
      [
        "app.getStatus desktop:status",
        "app.continueAsGuest desktop:auth:continue-as-guest",
        "app.restoreSession desktop:auth:restore-session",
        "app.prewarmSignIn desktop:auth:prewarm-sign-in",
        "app.signInWithGlimbra desktop:auth:sign-in-with-glimbra",
        "app.signOut desktop:auth:sign-out",
        "app.openSupport desktop:open-support",
        "app.onStatusUpdated desktop:auth:status-updated",
        "app.onSignInFailed desktop:auth:sign-in-failed",
        "app.onSignInCompleted desktop:auth:sign-in-completed",
        "app.onAuthRevoked desktop:auth:revoked",
        "api.openStream desktop:api:stream-open",
        "api.readStream desktop:api:stream-read",
        "api.cancelStream desktop:api:stream-cancel",
        "mcp.markReady desktop:mcp:renderer-ready",
        "mcp.onAIQueued desktop:mcp:ai-queued",
        "aiJobs.onStateChanged desktop:ai-jobs:state",
      ]
    `);
  });

  test('uses names that begin with "on" for listeners, and only for them', () => {
    for (const { name, kind } of operations) {
      expect(/\.on[A-Z]/.test(name), name).toBe(kind === 'event' || kind === 'request');
    }
  });
});
