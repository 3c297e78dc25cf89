// Runs in the pages of the research site, in a script world of its own. This first one knows no command.
window.__velmorSCC = async (message) => {
  throw new Error(`This adapter does not know the command ${message.type}.`);
};
window.__velmorSCC.version = "0.1.0";
