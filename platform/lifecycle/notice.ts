/** What fills the page while there is no app to show. It stands alone, since no styles are loaded yet. */
export function showNotice(title: string, text: string, action?: { label: string; run: () => void }): HTMLElement {
  const notice = document.createElement('div');
  // Screen readers read an alert out without the focus being moved to it.
  notice.setAttribute('role', 'alert');
  // The two custom properties have fallbacks, for a page on which no stylesheet has set them.
  notice.style.cssText =
    'position:fixed;inset:0;z-index:100000;display:flex;align-items:center;justify-content:center;padding:24px;' +
    'background:#eef4f1;color:#333;font:16px/var(--line-height,1.5) var(--font,system-ui);text-align:center;box-sizing:border-box';
  const card = add(notice, 'div');
  card.style.cssText =
    'width:360px;padding:32px 24px;border-radius:16px;background:#fff;box-shadow:0 4px 24px rgb(0 0 0 / 12%)';
  // The empty alt text marks the logo as mere decoration. If it can't be loaded, it removes
  // itself, and no broken image stays.
  const logo = Object.assign(add(card, 'img'), { src: '/assets/imgs/logo.svg', alt: '', onerror: () => logo.remove() });
  logo.style.cssText = 'display:block;width:64px;height:64px;margin:0 auto 16px';
  add(card, 'h1', title).style.cssText = 'margin:0 0 8px;font-size:20px;font-weight:600';
  add(card, 'p', text).style.cssText = 'margin:0;color:#666';
  if (action) {
    const button = add(card, 'button', action.label);
    button.style.cssText =
      'margin-top:24px;padding:12px 24px;border:0;border-radius:4px;background:#168e64;color:#fff;font:inherit;cursor:pointer';
    // The action leaves the notice in place; taking it away is up to the caller, who gets the
    // element for that.
    button.onclick = action.run;
  }
  document.body.append(notice);
  return notice;
}

function add(parent: HTMLElement, tag: string, text = ''): HTMLElement {
  const element = document.createElement(tag);
  // Set as text, so markup in a title or message appears as plain characters.
  element.textContent = text;
  parent.append(element);
  return element;
}
