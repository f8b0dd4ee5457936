// A plugin as others write them: a plain script on the page's public names.
org.drovan.contentrenderer.registerPlguin(
  'guest',
  Plugin.extend({
    initialize: function () {
      org.drovan.service.controller.loadViewModules('<p>A guest of ' + content.metadata.name + '</p>', undefined, true);
    },
  }),
);
