// A question that is drawn with the player's own elements: a picture, and a word in two groups that a button hides.
(function () {
  const whole = { x: 0, y: 0, w: 100, h: 100 };

  org.drovan.contentrenderer.registerPlguin(
    'card',
    Plugin.extend({
      _type: 'card',
      _render: false,
      initPlugin: function (data) {
        const make = (type, record) => DrovanRendererAPI.instantiatePlugin(type, record, this._parent);
        DrovanRendererAPI.setParam('stage', 'overlayNext', 'off');
        if (data.broken) throw new Error('No card today.');
        make('image', { id: data.id + '-picture', asset: data.picture, x: 0, y: 0, w: 20, h: 100 });
        const word = { ...whole, id: data.id + '-word', __text: data.word };
        make('g', { ...whole, id: data.id + '-group', g: { ...whole, text: word } });
        const action = { type: 'command', command: 'hide', asset: word.id };
        const place = { type: 'rect', fill: '#000', x: 80, y: 0, w: 20, h: 100 };
        make('shape', { ...place, id: data.id + '-button', event: { type: 'click', action } });
        this.addLater = () => make('text', { ...whole, id: data.id + '-later', __text: 'later' });
      },
    }),
  );
})();
