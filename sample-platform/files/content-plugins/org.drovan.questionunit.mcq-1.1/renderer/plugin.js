// One right answer among several.
org.drovan.contentrenderer.registerPlguin(
  'org.drovan.questionunit.mcq',
  org.drovan.contentrenderer.questionUnitPlugin.extend({
    buildAnswers({ options }) {
      const choose = (option) => (this.chosen = option);
      // `card` gets no `isChosen` here, so this sign also decides which card counts as pressed.
      const mark = (option) => (this.chosen === option ? '✓' : '');
      return options.map((option) => this.card(option, choose, mark));
    },

    isAnswered() {
      return !!this.chosen;
    },

    judge({ options }) {
      // Needs a chosen option, which the set ensures by disabling its main button until
      // `isAnswered`.
      return { eval: !!this.chosen.isCorrect, state: { options, val: options.indexOf(this.chosen) } };
    },
  }),
);
