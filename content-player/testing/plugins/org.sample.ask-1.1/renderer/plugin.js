// A question as plugins of packages ask it: on the page's public names, with a picture of its own.
org.drovan.contentrenderer.registerPlguin(
  'org.sample.ask',
  HTMLPlugin.extend({
    _type: 'org.sample.ask',
    _render: false,
    initPlugin: function (data) {
      // What assess returns is held here because assessEnd takes it back along with the result.
      const started = TelemetryService.assess(data.id, '', 'MEDIUM', { maxscore: 2 });
      const picture = DrovanRendererAPI.resolvePluginResource('org.sample.ask', data.ver || '1.1', 'renderer/drop.svg');
      const form = document.createElement('form');
      form.style.cssText = 'position: absolute; inset: 20% 10%';
      form.innerHTML = `<img src="${picture}" alt="A drop"><p>${data.text}</p>`;
      // Splits without trimming: "red,blue" gives two matching labels, while "red, blue" would
      // make the second answer " blue", which doesn't equal a `right` of "blue".
      for (const answer of data.answers.split(',')) {
        const button = form.appendChild(Object.assign(document.createElement('button'), { textContent: answer }));
        button.onclick = function (event) {
          // A button in a form submits it by default, which would navigate the frame away from the
          // running player.
          event.preventDefault();
          const pass = answer === data.right;
          const result = { pass, score: pass ? 2 : 0, res: [{ 1: answer }], qtitle: data.text, type: 'mcq' };
          TelemetryService.assessEnd(started, result);
          form.append(' ' + (pass ? 'Right' : 'Wrong'));
        };
      }
      DrovanRendererAPI.getGameArea().append(form);
    },
  }),
);
