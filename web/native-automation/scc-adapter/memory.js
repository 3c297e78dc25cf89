// Outlives a second run of this script in the same page.
export const memory = typeof window.__velmorSCC === "function" ? window.__velmorSCC.memory : {
  facetPaths: [],
  leftAt: -Infinity,
  mayStandInFrames: true,
  opened: { doi: "", title: "" },
  progress: { stage: "reading", totalSources: 0, currentSource: 0, completedSources: 0 },
};
