// A question set: it asks its questions one after the other, and says at once whether an answer is right.
(function () {
  const ID = 'org.drovan.questionset';
  const { make } = org.drovan.questionset;
  const STATES = {
    asked: { reply: '', main: 'Check', other: 'Skip' },
    right: { reply: 'Well done!', main: 'Next', other: '' },
    wrong: { reply: 'Not yet. Have another look.', main: 'Try again', other: 'Next' },
  };

  org.drovan.contentrenderer.registerPlguin(
    ID,
    HTMLPlugin.extend({
      _type: ID,
      _render: false,

      /** Once for the page. The player's button that begins a stage again would lie over those of the set. */
      initialize() {
        DrovanRendererAPI.addEventListener('sceneEnter', ({ target }) =>
          DrovanRendererAPI.dispatchEvent(`renderer:stagereload:${target._data[ID] ? 'hide' : 'show'}`),
        );
      },

      initPlugin(data) {
        qspatch.handleAssetUrl();
        qspatch.telemetryPatch();
        qspatch.setDefaultFontSize({ stage: this._stage._data });
        // The player's arrows lead from stage to stage, those of the set from question to question.
        this._stage.setParam('overlayNext', 'off');
        this._stage.setParam('overlayPrevious', 'off');

        const { pluginManager } = org.drovan.pluginframework;
        this.units = [];
        for (const item of [data['org.drovan.question']].flat())
          this.units.push(pluginManager.invokeRenderer(item.pluginId, item, this, this._stage, this._theme));
        // The player has said so when one of them failed.
        this.units = this.units.filter(({ view }) => view);

        const button = (className, step) => make('button', { type: 'button', className, onclick: () => this.go(step) });
        this.progress = make('progress', { max: this.units.length });
        this.place = make('span', { dir: 'ltr' });
        this.body = make('div', { className: 'qs-body' });
        this.reply = make('p', { role: 'status' });
        this.back = Object.assign(button('qs-quiet', -1), { textContent: 'Back' });
        this.other = button('qs-quiet', 1);
        this.main = make('button', {});
        // A form, so that "Enter" in a field checks the answer. It takes its direction from the question.
        this.form = make(
          'form',
          { className: 'qs-set', dir: 'auto', onsubmit: () => this.proceed() },
          make('header', {}, this.progress, this.place),
          this.body,
          make('footer', {}, this.reply, this.back, this.other, this.main),
        );
        DrovanRendererAPI.getGameArea().append(this.form);
        this.open(this.units[this.getState('place') ?? 0]);
      },

      open(unit) {
        this.unit = unit;
        this.setState('place', this.units.indexOf(unit));
        this.body.replaceChildren(unit.view);
        this.body.scrollTop = 0;
        if (unit.state !== 'right') this.ask();
        this.refresh();
        unit.text.focus({ preventScroll: true });
      },

      ask() {
        this.unit.state = 'asked';
        QSTelemetryLogger.logAssessStart(this.unit);
      },

      /** What the main button does. */
      proceed() {
        const { unit } = this;
        if (unit.state === 'right') this.go(1);
        else if (unit.state === 'wrong') this.ask();
        else unit.state = unit.check() ? 'right' : 'wrong';
        this.refresh();
        return false;
      },

      /** To the next or the previous question, or out of the set. */
      go(step) {
        const unit = this.units[this.units.indexOf(this.unit) + step];
        if (unit) this.open(unit);
        else if (step > 0) DrovanRendererAPI.next();
        else DrovanRendererAPI.previous();
      },

      refresh() {
        const { unit, units } = this;
        const place = units.indexOf(unit) + 1;
        const { reply, main, other } = STATES[unit.state];
        this.progress.value = place;
        this.place.textContent = `${place} / ${units.length}`;
        this.form.dataset.state = unit.state;
        this.reply.textContent = reply;
        this.main.textContent = main;
        this.main.disabled = unit.state === 'asked' && !unit.isAnswered();
        this.other.textContent = other;
        this.other.hidden = !other;
        this.back.hidden = place === 1 && !this._stage.getParam('previous');
        // The focus would be lost with a field that is switched off.
        if (unit.state !== 'asked') this.main.focus();
        unit.view.disabled = unit.state !== 'asked';
      },
    }),
  );
})();
