import { untilSilent } from '@platform/http/silence';

type Operation = (...args: never[]) => unknown;
type Deferred<O extends Operation> = (...args: Parameters<O>) => Promise<Awaited<ReturnType<O>>>;

/**
 * Stands in for an object whose code the start of the app doesn't need. `create` loads and makes it at the first call of
 * `operation`, and all calls share that one object. When it can't be made, the call fails and the next one asks again.
 */
export function onDemand<Name extends string, T extends Record<Name, Operation>>(
  operation: Name,
  create: () => Promise<T>,
): Record<Name, Deferred<T[Name]>> {
  let made: Promise<T> | undefined;
  const forget = (error: unknown) => {
    made = undefined;
    throw error;
  };
  const call: Operation = async (...args) => (await (made ??= untilSilent(create()).catch(forget)))[operation](...args);
  return { [operation]: call } as Record<Name, Deferred<T[Name]>>;
}
