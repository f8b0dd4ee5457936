/*
 * Shows what `titleText` leaves alone and what it cleans: single signs and named tags in plain
 * text stay, while real markup, even when cut off, is reduced to its text.
 */
import { expect, test } from 'vitest';
import { titleText } from './title-text';

test.each([
  ['Roots & leaves', 'Roots & leaves'],
  ['Is a < b, or a<b and b>c?', 'Is a < b, or a<b and b>c?'],
  ['What does the <p> tag do?', 'What does the <p> tag do?'],
  ['Tom &amp; Jerry: 1 &lt; 2', 'Tom & Jerry: 1 < 2'],
  ['<p>Is <b>H<sub>2</sub>O</b> &lt;b&gt;wet&lt;/b&gt;?</p>', 'Is H2O <b>wet</b>?'],
  ['<p>Look.</p><p class="a>b">What<br/>is it?</p>\n', 'Look.\nWhat\nis it?'],
  ['<p>Cut in the <b>mid', 'Cut in the mid'],
  ['Cut in the <span style="color: re', 'Cut in the'],
])('%j reads %j', (saved, seen) => expect(titleText(saved)).toBe(seen));
