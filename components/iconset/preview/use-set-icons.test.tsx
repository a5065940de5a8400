import { expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { useSetTask } from './use-set-icons';

test('a failed task aborts its remaining work and ignores its progress', async () => {
  const onFailure = vi.fn();
  const { result, act } = await renderHook(() => useSetTask(onFailure));
  let report = (_done: number) => {};
  let rest: AbortSignal | undefined;
  const failure = new Error('No vector artwork found: Blank');
  await act(() =>
    result.current.runTask('export', 12, async (signal, onProgress) => {
      report = onProgress;
      rest = signal;
      throw failure;
    }),
  );
  await act(() => report(8));
  expect(result.current.task).toBeNull();
  expect([rest?.aborted, onFailure.mock.calls]).toEqual([true, [[failure]]]);
});
