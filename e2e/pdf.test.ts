/*
 * Checks what a reader sees when a PDF needs something that the device lacks. The first test
 * builds a document that names a font without carrying it, stores it and plays it in a frame
 * offline. The second drops a lesson file into the app and plays it twice, offline and then
 * online.
 */
import { pdfFile, stream } from '../content-player/testing/pdf';
import { expect, test } from './fixtures';
import { contentRecord, playInFrame } from './stand-in-app';
import { openAppOffline, store, storedAt } from './stored-content';

test('a document that lacks its Asian font says so without a connection, instead of showing a white page', async ({
  page,
}) => {
  const descriptor = '<</Type/FontDescriptor/FontName/STSong-Light/Flags 4/Ascent 880/Descent -120>>';
  const font = `<</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/FontDescriptor ${descriptor}
    /CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)/Supplement 0>>>>`;
  // The references count the entries of this list from 1: 2 is the page tree, 3 the page, 4 the
  // font and 5 the page's text. An entry put in between shifts them all. The descriptor has no
  // font file, so the letters' shapes must come from elsewhere.
  const book = pdfFile([
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Count 1/Kids[3 0 R]>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 400]/Resources<</Font<</F 4 0 R>>>>/Contents 5 0 R>>',
    `<</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/UniGB-UCS2-H/DescendantFonts[${font}]>>`,
    stream('BT /F 60 Tf 30 200 Td <96E86C346CB3> Tj ET'),
  ]);
  await openAppOffline(page, 'application/pdf');
  await store(page, 'rain', { 'rain.pdf': book });

  const contentData = { artifactUrl: 'rain.pdf' };
  const content = contentRecord({ mimeType: 'application/pdf', basePath: storedAt('rain'), contentData });
  const { frame } = await playInFrame(page, { content });
  await expect(frame.getByText('its letters must be fetched first')).toBeVisible();
});

test('a PDF that comes as a file to a phone without the reader asks for a connection, and opens with one', async ({
  guest: app,
}) => {
  const { outside, lesson, player } = app;
  const file = await outside.sample('lesson.vkar');
  await app.goOffline();
  await outside.drop('lesson.vkar', file);
  await outside.load();
  await lesson.play();
  await app.expectToast(app.text('PLAYER_PART_MISSING'));

  await app.goOnline();
  await lesson.play();
  await expect(player.frame.locator('.page canvas').first()).toBeVisible();
});
