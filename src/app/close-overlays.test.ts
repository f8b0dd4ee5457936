import { RouterLinks } from '@src/app/constants';
import { CommonUtilService } from '@src/services/common-util.service';
import { openScreen, radio, see } from '@src/testing';
import { test } from 'vitest';

test('screen readers get the page back after two overlays that close together', async () => {
  const app = await openScreen(`${RouterLinks.LANGUAGE_SETTING}/true`);
  const commonUtil = app.inject(CommonUtilService);
  const loaders = [await commonUtil.getLoader(), await commonUtil.getLoader()];
  for (const loader of loaders) await loader.present();
  await Promise.all(loaders.map((loader) => loader.dismiss()));
  await see(radio('English'));
});
