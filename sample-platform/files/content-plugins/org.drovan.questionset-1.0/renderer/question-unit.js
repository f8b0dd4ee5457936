// What all question units have in common: their data, the looks of their parts, and the way to a result.
(function () {
  const make = (tag, properties, ...children) => {
    const element = Object.assign(document.createElement(tag), properties);
    element.append(...children.flat());
    return element;
  };
  org.drovan.questionset = { make };

  /** `getAssetUrl` and `getIcon` come from the player, which knows where the lesson's files are. */
  org.drovan.contentrenderer.questionUnitPlugin = HTMLPlugin.extend({
    _render: false,

    /** A unit gives its answers in `buildAnswers`, says in `isAnswered` whether it can be checked, and judges in `judge`. */
    initPlugin(item) {
      this._manifest = org.drovan.pluginframework.pluginManager.plugins[item.pluginId].m;
      const [data, config] = [item.data, item.config].map(({ __cdata }) => JSON.parse(__cdata));
      this._question = { id: item.id, index: this._parent.units.length + 1, data, config };
      this.marks = [];
      this.text = make('div', { className: 'qs-text', innerHTML: data.question.text, tabIndex: -1 });
      this.view = make(
        'fieldset',
        {},
        make('div', { className: 'qs-question' }, this.picture(data.question), this.text, this.sound(data.question)),
        make('div', { className: `qs-answers qs-${item.type}` }, this.buildAnswers(data)),
      );
      this.refresh();
    },

    /** Whether the answer is right. It is reported either way. */
    check() {
      const { data, config } = this._question;
      const result = this.judge(data);
      QSTelemetryLogger.logAssessEnd({ ...result, score: result.eval ? config.metadata.max_score : 0 });
      return result.eval;
    },

    /** Shows on the cards what has been chosen. */
    refresh() {
      for (const mark of this.marks) mark();
    },

    picture({ image }) {
      return image ? [make('img', { src: this.getAssetUrl(image), alt: '' })] : [];
    },

    sound({ audio }) {
      if (!audio) return [];
      const sound = make('audio', { src: this.getAssetUrl(audio), preload: 'auto' });
      const play = () => {
        Object.assign(sound, { currentTime: 0, muted: DrovanRendererAPI.isAudioMuted() });
        sound.play().catch(() => sound.isConnected && showToaster('error', 'This sound cannot be played.'));
      };
      const icon = make('img', { src: this.getIcon('renderer/speaker.svg', 'org.drovan.questionset', '1.0'), alt: '' });
      return [sound, make('button', { type: 'button', className: 'qs-sound', onclick: play }, icon, 'Listen')];
    },

    /** An answer to tap. `mark` gives the sign that it carries; with one it counts as chosen, unless `isChosen` says. */
    card(item, tap, mark, isChosen = mark) {
      const badge = make('b', {});
      const text = make('span', { innerHTML: item.text });
      const card = make('button', { type: 'button', className: 'qs-card' }, badge, this.picture(item), text);
      card.onclick = () => {
        tap(item);
        this.refresh();
        this._parent.refresh();
      };
      this.marks.push(() => {
        badge.textContent = mark(item);
        card.ariaPressed = !!isChosen(item);
      });
      return card;
    },

    /** Cards that are tapped one after the other. `order` lists them; a second tap takes one back. */
    cardsInOrder(items) {
      this.order = [];
      const place = (item) => this.order.indexOf(item) + 1 || '';
      const without = (item) => this.order.filter((other) => other !== item);
      const tap = (item) => (this.order = place(item) ? without(item) : [...this.order, item]);
      return items.map((item) => this.card(item, tap, place));
    },

    /** The items in another order than the right one. */
    mixed(items) {
      const drawn = items.map((item) => ({ item, lot: Math.random() })).sort((a, b) => a.lot - b.lot);
      const mixed = drawn.map(({ item }) => item);
      return mixed.every((item, i) => item === items[i]) ? mixed.reverse() : mixed;
    },
  });
})();
