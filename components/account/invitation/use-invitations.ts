/*
 * Loads the invitation list while the dialog is open, and sends the requests that change it.
 * Creating and revoking share one path: wait for the request, log a failure, or reload the list on
 * success, so that the service remains the source of what is shown. Loads replace each other
 * through a shared abort controller, while change requests run to their end.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { authClient } from '@/client/account/auth-client';
import type { AuthResult } from '@/client/account/auth-request';
import type { InvitationList } from '@/client/account/invitation-codes';

const EMPTY: InvitationList = { codes: [], stats: { remaining: 0 }, isSystemUser: false };

export interface ReusableCodeRequest {
  readonly code?: string;
  readonly maxUses: number | null;
}

/** The user's codes, loaded each time the dialog opens. After a failure, the last list remains. */
export function useInvitations(open: boolean) {
  const [list, setList] = useState(EMPTY);
  // True from the start, so that the first rendering shows a spinner and not an empty list.
  const [isLoading, setIsLoading] = useState(true);
  const [isGenerating, setIsGenerating] = useState(false);
  const [revokingId, setRevokingId] = useState<string | null>(null);
  const lastLoad = useRef<AbortController | null>(null);

  const load = useCallback(async () => {
    lastLoad.current?.abort(); // its response would be stale
    lastLoad.current = new AbortController();
    const { signal } = lastLoad.current;
    try {
      const { data, error } = await authClient.invitation.list({ signal });
      if (error) console.error('[InvitationDialog] API error:', error);
      // The codes themselves stay out of the log because anybody could sign up with them.
      else console.log('[InvitationDialog] API response:', { ...data, codes: data.codes.length });
      if (data) setList(data);
    } catch (error) {
      // Leaves the loading flag alone, because it now belongs to the newer load or to the next
      // opening.
      if (signal.aborted) return;
      console.error('Failed to fetch invitation codes:', error);
    }
    setIsLoading(false);
  }, []);

  useEffect(() => {
    if (!open) return;
    setIsLoading(true);
    load();
    // Reads the ref at closing time, so it also stops a reload that a change has started.
    return () => lastLoad.current?.abort();
  }, [open, load]);

  /** Resolves to true on success, once the list has been reloaded. */
  const change = async (request: Promise<AuthResult>, refused: string, failed: string): Promise<boolean> => {
    try {
      // The caller has already started the request. A refusal arrives as an error in the result,
      // other failures as an exception, and both end as false.
      const { error } = await request;
      if (error) console.error(refused, error.message);
      else await load();
      // Tells whether the change itself succeeded: a failed reload is logged by the loader and
      // doesn't turn this into false.
      return !error;
    } catch (error) {
      console.error(failed, error);
      return false;
    }
  };

  const generate = async (request?: ReusableCodeRequest): Promise<boolean> => {
    setIsGenerating(true);
    const isDone = request
      ? await change(
          authClient.invitation.createReusable(request),
          'Failed to create reusable code:',
          'Failed to generate reusable invitation code:',
        )
      : await change(
          authClient.invitation.create(),
          'Failed to generate invitation code:',
          'Failed to generate invitation code:',
        );
    // Comes after the reload, so the button stays busy until the new list is in place.
    setIsGenerating(false);
    return isDone;
  };

  const revoke = async (codeId: string): Promise<void> => {
    setRevokingId(codeId);
    await change(
      authClient.invitation.revoke({ codeId }),
      'Failed to revoke code:',
      'Failed to revoke invitation code:',
    );
    setRevokingId(null);
  };

  return { ...list, isLoading, isGenerating, revokingId, generate, revoke };
}
