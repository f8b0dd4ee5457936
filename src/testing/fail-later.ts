import { from } from 'rxjs';
import { onTestFinished, vi } from 'vitest';

/** From now on this operation answers nothing, and fails when the test says so: by the function that this answers. */
export function failLater<Service extends object>(service: Service, operation: keyof Service): () => void {
  let fail!: () => void;
  const answer = new Promise<never>((_, reject) => (fail = () => reject(new Error('No answer'))));
  const spy = vi.spyOn(service as Record<string, () => unknown>, operation as string).mockReturnValue(from(answer));
  onTestFinished(() => spy.mockRestore());
  return fail;
}
