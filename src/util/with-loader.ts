import type { CommonUtilService } from '@src/services/common-util.service';

/** What is done sooner needs no loader: it would only flicker. */
const SHORT = 300;

/** Covers the screen while `work` runs. */
export async function withLoader<T>(commonUtil: CommonUtilService, work: Promise<T>): Promise<T> {
  let isDone = false;
  let loader: HTMLIonLoadingElement | undefined;
  const timer = setTimeout(async () => {
    const created = await commonUtil.getLoader();
    if (isDone) return created.remove();
    loader = created;
    await loader.present();
    if (isDone) await loader.dismiss();
  }, SHORT);
  try {
    return await work;
  } finally {
    isDone = true;
    clearTimeout(timer);
    await loader?.dismiss();
  }
}

/** Loads what a select offers. A failure shows a toast, or the select would stay locked without a reason. */
export async function loadChoices(commonUtil: CommonUtilService, work: () => Promise<void>): Promise<void> {
  try {
    await withLoader(commonUtil, work());
  } catch (error) {
    console.error('A list to choose from was not loaded', error);
    commonUtil.showToast('NO_DATA_FOUND');
  }
}
