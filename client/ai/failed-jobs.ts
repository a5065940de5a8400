// What every list of AI results does with jobs that made nothing.
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { toast } from '@/stores/toast';

export function sayContentBlocked(): void {
  toast({
    variant: 'destructive',
    title: 'Content Blocked',
    description: 'The generated image was flagged by our safety filter and has been blocked.',
  });
}

/** The service no longer lists the job. */
export async function dismissFailedJob(jobId: string): Promise<void> {
  try {
    await universalFetch(`/api/ai/jobs/dismiss?${new URLSearchParams({ jobId })}`, { method: 'DELETE' });
  } catch (error) {
    console.error('Failed to dismiss job from DB:', error);
  }
}
