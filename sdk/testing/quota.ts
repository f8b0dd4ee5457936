import { cdp } from 'vitest/browser';

const browser = cdp() as unknown as { send(method: string, params: object): Promise<{ usage: number }> };
const { origin } = location;

/** Without a size, it is the browser's own again. */
export const setQuota = (quotaSize?: number) => browser.send('Storage.overrideQuotaForOrigin', { origin, quotaSize });

/** Leaves so many bytes free; below 0, the browser has taken back space that is in use. */
export async function leaveFree(bytes: number): Promise<void> {
  const { usage } = await browser.send('Storage.getUsageAndQuota', { origin });
  await setQuota(usage + bytes);
}
