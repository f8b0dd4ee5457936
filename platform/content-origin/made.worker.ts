// The file of all workers whose code a lesson has made itself: see `lesson-page.ts`.
importScripts(decodeURIComponent(self.location.search.slice(1)));
