/*
 * Checks that a delete queue whose stored list was cut off in the middle becomes usable again once
 * it is watched.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { MemoryPreferences } from '../../api/testing/memory-preferences';
import { ContentDeleteQueueImpl } from './content-delete-queue';

test('deletes again after a start that finds the list of the former wishes damaged', async () => {
  const { values, ...rest } = new MemoryPreferences();
  values.set('content_delete_request_list', '[{"contentId":"old"},{"con');
  const deleteContent = vi.fn().mockResolvedValue([]);
  const queue = new ContentDeleteQueueImpl(rest, { deleteContent, measure: vi.fn() });
  const watching = queue.watch().subscribe();
  onTestFinished(() => watching.unsubscribe());
  // The list is the sole stored value, so an empty queue is exactly one "[]".
  const isEmpty = () => vi.waitFor(() => expect([...values.values()]).toEqual(['[]']));
  // The damaged text must be gone before the new entry is added.
  await isEmpty();
  await queue.add([{ contentId: 'new', isChildContent: false }]);
  await isEmpty();
  expect(deleteContent).toHaveBeenCalledOnce();
});
