import { useEffect, useRef } from 'react';
import { ICONSET_JOB_EVENT } from '@/client/iconset/iconset-events';
import { RECENT_MATERIALS_UPDATE_EVENT } from '@/client/materials/material-events';
import { useStableCallback } from '@/components/ui';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { toUserNamespace } from '@/desktop/shared/status';
import { parseMaterialGroups } from '@/lib/agent/parse-records';
import { getJobEnd } from '@/lib/operations/job-states';
import { isRecord } from '@/lib/utils/records';
import { useAgentStore } from '@/stores/agent';

const POLL_MS = 3000;

interface PollingOptions {
  readonly userId: string;
  readonly conversationId: string | null;
  readonly isActive: boolean;
  /** Sheets may have come or changed. */
  readonly onChange: () => void;
  readonly onFailure: (error: unknown) => void;
}

/** Keeps the conversation's images current while icon sets are in view, and watches the jobs that make them. */
export function useMaterialsPolling({ userId, conversationId, isActive, ...listeners }: PollingOptions): void {
  const jobs = useRef(new Set<string>());
  const onChange = useStableCallback(listeners.onChange);
  const onFailure = useStableCallback(listeners.onFailure);

  useEffect(() => {
    const watch = ({ detail }: WindowEventMap[typeof ICONSET_JOB_EVENT]) => {
      if (detail.userId === userId && detail.jobId) jobs.current.add(detail.jobId);
    };
    window.addEventListener(ICONSET_JOB_EVENT, watch);
    return () => window.removeEventListener(ICONSET_JOB_EVENT, watch);
  }, [userId]);

  useEffect(() => {
    if (!isActive || !conversationId) return;
    const controller = new AbortController();
    const { signal } = controller;
    let isRunning = false;
    const request = async (url: string) => {
      const response = await universalFetch(url, {
        cache: 'no-store',
        expectedNamespace: toUserNamespace(userId),
        signal,
      });
      return { ok: response.ok, status: response.status, answer: response.ok ? await response.json() : null };
    };
    const poll = async () => {
      if (isRunning) return;
      isRunning = true;
      try {
        const materials = await request(`/api/agent/materials?conversationId=${encodeURIComponent(conversationId)}`);
        if (signal.aborted) return;
        if (!materials.ok) throw new Error(`HTTP ${materials.status}`);
        const materialGroups = parseMaterialGroups(materials.answer);
        if (JSON.stringify(materialGroups) !== JSON.stringify(useAgentStore.getState().materialGroups)) {
          useAgentStore.setState({ materialGroups });
          onChange();
        }
        if (jobs.current.size === 0) return;
        const { answer } = await request(`/api/ai/jobs?jobIds=${encodeURIComponent([...jobs.current].join(','))}`);
        if (signal.aborted) return;
        const ended = listEndedJobs(answer);
        for (const id of ended) jobs.current.delete(id);
        if (ended.length > 0) onChange();
      } catch (error) {
        if (!signal.aborted) onFailure(error);
      } finally {
        isRunning = false;
      }
    };
    const refresh = () => {
      onChange();
      void poll();
    };
    void poll();
    const timer = setInterval(poll, POLL_MS);
    window.addEventListener(RECENT_MATERIALS_UPDATE_EVENT, refresh);
    return () => {
      controller.abort();
      clearInterval(timer);
      window.removeEventListener(RECENT_MATERIALS_UPDATE_EVENT, refresh);
    };
  }, [userId, conversationId, isActive, onChange, onFailure]);
}

function listEndedJobs(answer: unknown): readonly string[] {
  const jobs = isRecord(answer) && Array.isArray(answer.jobs) ? answer.jobs.filter(isRecord) : [];
  return jobs.flatMap(({ jobId, status }) => (typeof jobId === 'string' && getJobEnd(status) ? [jobId] : []));
}
