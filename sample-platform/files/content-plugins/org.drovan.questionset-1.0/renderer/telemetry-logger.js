// Reports the answers. For the units that it knows, the player puts an operation of its own in the place of `logAssessEnd`.
window.QSTelemetryLogger = {
  /** Begins to measure the time of a question, at its first showing and at every new try. */
  logAssessStart(unit) {
    const { id, index, data, config } = unit._question;
    Object.assign(this, { _plugin: unit, _question: { index }, _qData: data, _qConfig: config });
    this._assessStart = TelemetryService.assess(id, '', '', { maxscore: config.metadata.max_score });
  },

  logAssessEnd({ eval: pass, score }) {
    const { title: qtitle, description: qdesc } = this._qConfig.metadata;
    const { index: qindex } = this._question;
    TelemetryService.assessEnd(this._assessStart, { eventVer: '3.1', pass, score, qindex, qtitle, qdesc });
  },
};
