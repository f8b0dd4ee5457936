// Blanks to fill in: "[[1]]", "[[2]]" and so on in the question's text.
org.drovan.contentrenderer.registerPlguin(
  'org.drovan.questionunit.ftb',
  org.drovan.contentrenderer.questionUnitPlugin.extend({
    buildAnswers() {
      const field = '<input aria-label="Blank $1" autocomplete="off" autocapitalize="off" spellcheck="false">';
      // The number ends up in the field's label alone. `typed` reads the fields as they stand in
      // the text, so `answer` is matched by position.
      this.text.innerHTML = this.text.innerHTML.replace(/\[\[(\d+)\]\]/g, field);
      this.text.oninput = () => this._parent.refresh();
      return [];
    },

    typed() {
      return [...this.text.querySelectorAll('input')].map(({ value }) => value.trim());
    },

    isAnswered() {
      // One filled blank is enough; the others are judged as empty words.
      return this.typed().some((word) => word);
    },

    judge({ answer }) {
      // Sorts a copy, so that the question's own `answer` keeps its order.
      const ordered = (words) => (this._question.config.evalUnordered ? [...words].sort() : words);
      const plain = (words) => ordered(words.map((word) => word.normalize().toLowerCase())).join('\n');
      return { eval: plain(this.typed()) === plain(answer), values: this.typed().map((key) => ({ key })) };
    },
  }),
);
