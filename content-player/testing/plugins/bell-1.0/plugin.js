// A type of lesson element as others write them. It draws nothing, and only has events.
org.drovan.contentrenderer.registerPlguin(
  'bell',
  HTMLPlugin.extend({ _type: 'bell', _render: false, initPlugin: function () {} }),
);
