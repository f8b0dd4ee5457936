import { firstValueFrom, type Observable } from 'rxjs';

/** What an event tells of has happened whether or not it can be recorded, so a failure is only logged. */
export async function recordEvent(
  subject: string,
  event: () => Observable<boolean> | Promise<Observable<boolean>>,
): Promise<void> {
  try {
    await firstValueFrom(await event());
  } catch (error) {
    console.warn(`${subject} was not recorded`, error);
  }
}
