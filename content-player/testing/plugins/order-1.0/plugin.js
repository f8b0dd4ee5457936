// Judges questions of the type "order": words that are dragged to numbered places, and may stand in any of the item's `orders`.
(function () {
  const evaluator = {
    evaluate: function (item) {
      const placed = item.rhs_options.filter((word) => word.selected !== undefined);
      const words = placed.sort((a, b) => a.selected - b.selected).map((word) => word.value.asset);
      const pass = item.orders.includes(words.join(' '));
      return { pass, score: pass ? item.max_score : 0, res: [{ sentence: words.join(' ') }] };
    },
    reset: function (item) {
      for (const word of item.rhs_options) delete word.selected;
    },
  };

  org.drovan.contentrenderer.registerPlguin(
    'order',
    Plugin.extend({
      initialize: function () {
        // At every stage: "Next" in the popup that praises an answer removes all evaluators.
        DrovanRendererAPI.addEventListener('sceneEnter', function () {
          DrovanRendererAPI.registerEval('order', evaluator);
          GlobalContext.setParam('canJudgeOrder', true);
        });
      },
    }),
  );
})();
