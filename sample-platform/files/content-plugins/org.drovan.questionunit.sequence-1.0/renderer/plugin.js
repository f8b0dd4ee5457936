// Steps to be tapped in their order.
org.drovan.contentrenderer.registerPlguin(
  'org.drovan.questionunit.sequence',
  org.drovan.contentrenderer.questionUnitPlugin.extend({
    buildAnswers({ options }) {
      // Kept because the report tells in which order the cards were shown, besides the order of
      // the taps.
      this.shown = this.mixed(options);
      return this.cardsInOrder(this.shown);
    },

    isAnswered() {
      return this.order.length === this.shown.length;
    },

    judge() {
      const seq_rearranged = this.order.map(({ sequenceOrder }) => sequenceOrder);
      // `sequenceOrder` counts from 1: taps on 2, 1, 3 fail at once, as 2 is not 1.
      const isRight = seq_rearranged.every((place, index) => place === index + 1);
      return { eval: isRight, state: { val: { seq_rearranged }, seq_rendered: this.shown } };
    },
  }),
);
