/*
 * Builds a fixed list of six push messages whose times are counted from the caller's clock, so the
 * list never goes stale however long the server runs. The inner helper gives each message the
 * usual fields, and a message that differs passes its own values as the last argument. The
 * server's address goes into the message that opens a page.
 */
import type { Json } from '../http';

/**
 * In seconds, to match `today`. Mixing in milliseconds would put the expiry dates thousands of
 * times too far ahead.
 */
const DAY = 24 * 60 * 60;

/** Push messages, as a device receives them. `now` in milliseconds. */
export function messages(origin: string, now: number): Json[] {
  // Whole seconds: a `now` of 1,700,000,000,500 gives 1,700,000,000. Despite the name it is the
  // current moment, not the start of the day.
  const today = Math.floor(now / 1000);
  // `more` is spread last, so its members replace the defaults of the same name. The action
  // travels as JSON text inside the record, so whoever reads it has to parse it a second time.
  const message = (id: number, action: Json, more: Json = {}) => ({
    ...{ id, wasTapped: false, displayTime: today, expiry: today + 30 * DAY, actionData: JSON.stringify(action) },
    ...more,
  });
  // The last two show the other states: message 5 has already been tapped and has an empty text,
  // and message 6 appeared 90 days ago and ran out 60 days ago, a life of 30 days like the others
  // but wholly in the past.
  return [
    message(1, { actionType: 'bookUpdate', identifier: 'water7', title: 'A Year of Water has a new chapter', richText: 'Find out with your class how deep the wells of your village are.' }),
    message(2, { actionType: 'courseUpdate', identifier: 'storytelling', title: 'कहानी सुनाने का नया बैच शुरू हुआ', richText: 'चार छोटे पाठ, अंत में प्रमाणपत्र। इसी सप्ताह जुड़ें।' }),
    message(3, { actionType: 'extURL', deepLink: `${origin}/term-of-use.html`, title: 'Our terms of use have changed', richText: 'They now say more clearly what we keep about you.', ctaText: 'Read the terms' }),
    message(4, { actionType: 'updateApp', title: 'A new version of the app is here', richText: '<b>What is new</b><ul><li>Books open faster</li><li>Videos need less data</li></ul>' }),
    message(5, { actionType: 'announcement', title: 'Welcome!', richText: '' }, { wasTapped: true }),
    message(6, { actionType: 'contentUpdate', identifier: 'food-groups', title: 'A worksheet for the holidays', richText: 'What do we eat, and why?' }, { displayTime: today - 90 * DAY, expiry: today - 60 * DAY }),
  ];
}
