// A question set on the lesson's own canvas: a right answer leads to the next question, and from the last to the next stage.
org.drovan.contentrenderer.registerPlguin(
  'org.drovan.questionset',
  Plugin.extend({
    _type: 'org.drovan.questionset',
    _render: false,

    initPlugin(data) {
      const { pluginManager } = org.drovan.pluginframework;
      this.units = data['org.drovan.question'].map((item) =>
        pluginManager.invokeRenderer(item.pluginId, item, this, this._stage, this._theme),
      );
      this._stage.on('enter', () => this.units[0].ask());
    },

    proceed(unit) {
      const next = this.units[this.units.indexOf(unit) + 1];
      if (next) next.ask();
      else DrovanRendererAPI.next();
    },
  }),
);
