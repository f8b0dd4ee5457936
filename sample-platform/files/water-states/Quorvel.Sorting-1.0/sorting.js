// Puts a sorting game into the namespace that it shares with whatever is already there. `attach`
// builds the elements once and calls `start`, which resets the count of mistakes and shows the
// first card. From then on each tap on a group goes through `sort`, and a right one moves `show`
// on by a card.
window.Quorvel ??= {};

/** Shows one card after the other; each belongs into one of the groups. */
window.Quorvel.Sorting = class {
  constructor(content) {
    this.content = content;
  }

  attach(container) {
    const make = (tag, fields, ...children) => {
      const element = Object.assign(document.createElement(tag), fields);
      element.append(...children);
      return element;
    };
    const { title, groups, cards } = this.content;
    this.progress = make('progress', { max: cards.length, ariaLabel: 'Cards sorted' });
    this.card = make('p', { className: 'card' });
    this.reply = make('p', { role: 'status' });
    this.groups = make(
      'div',
      { className: 'groups' },
      ...groups.map(({ name, image }) =>
        make('button', { onclick: () => this.sort(name) }, make('img', { src: `content/${image}`, alt: '' }), name),
      ),
    );
    this.again = make('button', { onclick: () => this.start() }, 'Play again');
    container.append(make('h1', {}, title), this.progress, this.card, this.groups, this.again, this.reply);
    this.start();
  }

  start() {
    this.mistakes = 0;
    this.reply.textContent = 'Tap the group to which it belongs.';
    this.show(0);
  }

  show(index) {
    const card = this.content.cards[index];
    this.index = this.progress.value = index;
    // After the last card `index` equals the number of cards, so `card` is undefined: the summary
    // appears, and the groups give way to the button for another game. With them hidden, `sort` is
    // not called without a card.
    this.card.textContent = card?.text ?? `All sorted! Wrong tries: ${this.mistakes}`;
    this.groups.hidden = !card;
    this.again.hidden = !!card;
  }

  sort(group) {
    const card = this.content.cards[this.index];
    const isRight = group === card.group;
    this.reply.textContent = isRight ? `Right! ${card.why}` : 'Not quite. Try another group.';
    // A wrong try leaves the card in place, so one card can add several mistakes.
    if (isRight) this.show(this.index + 1);
    else this.mistakes++;
  }
};
