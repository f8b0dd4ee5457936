// Pairs to find: a tap on the right gives the marked card on the left its partner.
org.drovan.contentrenderer.registerPlguin(
  'org.drovan.questionunit.mtf',
  org.drovan.contentrenderer.questionUnitPlugin.extend({
    buildAnswers({ option: { optionsLHS, optionsRHS } }) {
      this.marked = 0;
      this.partners = optionsLHS.map(() => undefined);
      this.shown = this.mixed(optionsRHS);
      const place = (item) => optionsLHS.indexOf(item);
      const choose = (item) => (this.marked = place(item));
      const number = (item) => place(item) + 1;
      const isMarked = (item) => this.marked === place(item);
      const partnerOf = (item) => this.partners.indexOf(item) + 1 || '';
      return optionsLHS.flatMap((item, index) => [
        this.card(item, choose, number, isMarked),
        this.card(this.shown[index], (partner) => this.pair(partner), partnerOf),
      ]);
    },

    /** The next card without a partner is marked. When all have one, a tap parts a pair. */
    pair(item) {
      const before = this.partners.indexOf(item);
      if (before >= 0) this.partners[before] = undefined;
      if (this.marked >= 0) this.partners[this.marked] = item;
      this.marked = this.partners.indexOf(undefined);
    },

    isAnswered() {
      return !this.partners.includes(undefined);
    },

    judge() {
      const rhs_rearranged = this.partners.map(({ mapIndex }) => mapIndex);
      const isRight = rhs_rearranged.every((mapIndex, index) => mapIndex === index + 1);
      return { eval: isRight, state: { val: { rhs_rearranged }, rhs_rendered: this.shown } };
    },
  }),
);
