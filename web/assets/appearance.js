import { call } from "/assets/native.js";

/** Keeps the three choices in step with the program, whichever side changes them. */
export function connectAppearance(choices) {
  const root = document.documentElement;
  const show = () => {
    for (const choice of choices) choice.checked = choice.value === (root.dataset.appearance ?? "system");
  };
  new MutationObserver(show).observe(root, { attributeFilter: ["data-appearance"] });
  show();
  for (const choice of choices) {
    choice.addEventListener("change", () => call("App", "setAppearance", { value: choice.value }).catch(show));
  }
}
