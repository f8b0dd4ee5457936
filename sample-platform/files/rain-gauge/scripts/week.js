/*
 * Runs a quiz in which the reader tells the rain of each day in `week.json` from the gauge. `ask`
 * shows a day and hands the count of right answers on to the next; after the last day `finish`
 * shows the result and offers a new round. Only the best result outlives the page, in
 * `localStorage`.
 */
import { drawScale, fill } from './gauge.js';

const BEST = 'rain-gauge-best';
const week = await (await fetch('week.json')).json();
const say = (id, text) => (document.getElementById(id).textContent = text);

function offer(choices) {
  const buttons = choices.map(([textContent, onclick]) =>
    Object.assign(document.createElement('button'), { textContent, onclick }),
  );
  document.getElementById('answers').replaceChildren(...buttons);
}

function showBest() {
  const best = localStorage.getItem(BEST);
  say('best', best ? `Your best week: ${best} of ${week.length}` : '');
}

function ask(index, right) {
  if (index === week.length) return finish(right);
  const { day, weather, rain, choices } = week[index];
  fill(rain);
  say('day', day);
  say('weather', `${weather} How much rain fell?`);
  say('reply', '');
  const answer = (choice) => {
    say('reply', choice === rain ? 'Right!' : `Look again: the water stands at ${rain} mm.`);
    // Replaces the choices, so a day can be answered just once.
    offer([['Empty the gauge', () => ask(index + 1, right + Number(choice === rain))]]);
  };
  offer(choices.map((choice) => [`${choice} mm`, () => answer(choice)]));
}

function finish(right) {
  // Without a stored value `Number(null)` is 0, so the first result is simply kept.
  localStorage.setItem(BEST, Math.max(right, Number(localStorage.getItem(BEST))));
  fill(0);
  say('day', 'The week is over');
  say('weather', `${week.reduce((sum, { rain }) => sum + rain, 0)} mm of rain fell in all.`);
  say('reply', `You read ${right} of ${week.length} days right.`);
  offer([['Start again', () => ask(0, 0)]]);
  showBest();
}

drawScale();
showBest();
ask(0, 0);
