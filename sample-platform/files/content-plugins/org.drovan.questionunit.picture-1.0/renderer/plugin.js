// One right picture among several. All that it shows are the player's own elements, and so are the taps.
org.drovan.contentrenderer.registerPlguin(
  'org.drovan.questionunit.picture',
  Plugin.extend({
    _type: 'org.drovan.questionunit.picture',
    _render: false,

    initPlugin({ id, data, config }) {
      const { question, options } = JSON.parse(data.__cdata);
      this.title = JSON.parse(config.__cdata).metadata.title;
      this.viewId = `${id}-view`;
      const words = { w: 100, color: '#1c2733', align: 'center', valign: 'middle' };
      const cards = options.map((option, index) => {
        // Counts from 1: the second option of unit "q" gets "q-2". The same string is the card's
        // id, the event that a tap raises and the event listened for here, so the three must stay
        // equal.
        const card = `${id}-${index + 1}`;
        this.on(card, () => this.answer(option, index, card));
        return {
          ...{ id: card, x: index * 34, y: 30, w: 32, h: 60, hitArea: true },
          event: { type: 'click', action: { type: 'command', command: 'event', asset: id, value: card } },
          shape: { type: 'roundrect', w: 100, h: 100, fill: '#cfe6f5', stroke: '#0b63c5' },
          image: { id: `${card}-picture`, asset: option.image, x: 15, y: 9, w: 70, h: 56 },
          text: { ...words, y: 72, h: 22, fontsize: 240, __text: option.text },
        };
      });
      const text = { ...words, h: 22, fontsize: 88, __text: question.text };
      // Drawn hidden, as all units of the set share one stage; `ask` shows each in its turn.
      this._stage.invokeChildren({ g: { id: this.viewId, x: 12, y: 6, w: 76, h: 90, visible: false, text, g: cards } });
    },

    ask() {
      DrovanRendererAPI.show(this.viewId);
      this.begin();
    },

    begin() {
      // Apart from `ask`, so that every new try after a wrong picture has a start of its own to be
      // reported against.
      this.started = TelemetryService.assess(this._id, '', 'EASY', { maxscore: 1 });
    },

    /** A wrong picture goes away. */
    answer({ text, isCorrect: pass = false }, index, card) {
      // A wrong tap on the second picture, "Ice", gives a score of 0 and `res` as [{ 2: "Ice" }].
      const result = { pass, score: Number(pass), res: [{ [index + 1]: text }], qtitle: this.title, type: 'mcq' };
      TelemetryService.assessEnd(this.started, result);
      DrovanRendererAPI.hide(pass ? this.viewId : card);
      if (pass) this._parent.proceed(this);
      else this.begin();
    },
  }),
);
