import { messages } from '../data/messages';
import type { Json, Route } from '../http';
import { escapeHtml, page } from '../pages';

/** The app hears this channel from every page of its origin. */
const SCRIPT = `<script>
  const channel = new BroadcastChannel('quorvel-push');
  for (const button of document.querySelectorAll('button')) {
    button.onclick = () => {
      const message = JSON.parse(button.value);
      channel.postMessage({ ...message, wasTapped: message.wasTapped || document.querySelector('input').checked });
    };
  }
</script>`;

const buttonFor = (message: Json): string =>
  `<button value="${escapeHtml(JSON.stringify(message))}">${escapeHtml(JSON.parse(message['actionData']).title)}</button>`;

/** Stands in for a push service: a page that hands messages to the app in another tab of the same browser. */
export const pushRoutes: Route[] = [
  [
    'GET /push',
    'open',
    ({ origin, now }) =>
      page(
        'Push messages',
        `<h1>Push messages</h1>
        <p class="note">Each button sends its message to the app, which must be open in another tab.</p>
        <label><input type="checkbox" style="display: inline; width: auto" /> The user has tapped it</label>
        ${messages(origin, now).map(buttonFor).join('')}${SCRIPT}`,
      ),
  ],
];
