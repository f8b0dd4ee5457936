// Words to be tapped in the order of their sentence.
(function () {
  const sentenceOf = (words) => words.map(({ text }) => text).join(' ');

  org.drovan.contentrenderer.registerPlguin(
    'org.drovan.questionunit.reorder',
    org.drovan.contentrenderer.questionUnitPlugin.extend({
      buildAnswers({ sentence }) {
        // Objects instead of bare strings, because `cardsInOrder` finds items by identity: a word
        // that occurs twice remains two cards.
        const keys = sentence.split(' ').map((text, id) => ({ id, text }));
        const line = org.drovan.questionset.make('p', { className: 'qs-sentence' });
        this.keys = keys;
        // Joins the cards' marks, so each tap redraws the sentence as well.
        this.marks.push(() => (line.textContent = sentenceOf(this.order)));
        return [line, ...this.cardsInOrder(this.mixed(keys))];
      },

      isAnswered() {
        return this.order.length === this.keys.length;
      },

      judge() {
        const { keys, order } = this;
        // Compares the text and not the ids, so two equal words may change places.
        return { eval: sentenceOf(order) === sentenceOf(keys), state: { keys, val: order } };
      },
    }),
  );
})();
