"use strict";
const part = id => document.getElementById(id);
const pause = time => new Promise(resolve => setTimeout(resolve, time));

// Whoever is no longer signed in finds the form in place of the page.
const ask = async address => {
  const answer = await fetch(address);
  if (answer.status === 401) location.reload();
  if (!answer.ok) throw new Error(answer.status);
  return answer;
};
const askText = async address => (await ask(address)).text();

const appearOneByOne = async pieces => {
  const around = pieces[0]?.parentElement;
  for (const piece of pieces) piece.remove();
  for (const piece of pieces.reverse()) {
    around.prepend(piece);
    await pause(design.row_after);
  }
};

const account = part("~leave");
if (account && design.account_after) {
  const door = document.createElement("a");
  [door.href, door.textContent] = ["/", "Log in"];
  account.replaceWith(door);
  setTimeout(() => door.replaceWith(account), design.account_after);
}
if (design.reports_clicks) document.addEventListener("click", () => fetch("/Members/Click.aspx"), true);
const late = document.querySelector("template");
if (late) setTimeout(() => late.parentElement.replaceChildren(late.content), design.text_after);

// A button that shows one thing and may hide another.
document.addEventListener("click", event => {
  const button = event.target.closest("[aria-controls]");
  if (!button) return;
  const shown = part(button.getAttribute("aria-controls"));
  if (button.classList.contains("~opener")) {
    shown.classList.toggle("~open");
  } else if (button.hasAttribute("aria-expanded")) {
    shown.hidden = !shown.hidden;
    button.setAttribute("aria-expanded", !shown.hidden);
    button.textContent = shown.hidden ? "+" : "\u2212";
  } else {
    for (const way of document.querySelectorAll(".~way")) way.hidden = way !== shown;
  }
});

part("~leave")?.addEventListener("submit", event => {
  if (!confirm("Log out of SCC Online?")) event.preventDefault();
});

part("~newsletter")?.addEventListener("submit", event => {
  event.preventDefault();
  part("~thanks").textContent = "Thank you.";
});

// Beside the keyword search: the first few cases, in place.
part("~quick")?.addEventListener("submit", async event => {
  event.preventDefault();
  const found = document.createElement("div");
  found.innerHTML = await askText("/Members/Results.aspx?" + new URLSearchParams(new FormData(event.target)));
  const cases = [...found.querySelectorAll("h3")].slice(0, 5);
  part("~cases").replaceChildren(...cases.length ? cases : ["No case has this name."]);
});

if (part("~refine")) {
  const refine = part("~refine"), results = part("~results"), list = part("~list"), reader = part("~reader");
  let latest = 0;
  const query = () => new URLSearchParams(new FormData(refine));

  const refresh = async () => {
    const mine = ++latest;
    if (design.list_after) {
      if (!design.keeps_list) list.innerHTML = design.waiting;
      await pause(design.list_after);
    }
    list.setAttribute("aria-busy", "true");
    try {
      const found = await askText("/Members/Results.aspx?" + query());
      if (mine === latest) list.innerHTML = found;
    } catch {
      if (mine === latest) list.innerHTML = '<p role="alert">The results could not be loaded. Please try again.</p>';
    }
    if (mine === latest) list.removeAttribute("aria-busy");
    if (design.row_after) await appearOneByOne([...list.querySelectorAll("li")]);
  };

  const more = async button => {
    const mine = latest, next = query();
    next.set("~start", button.value);
    button.disabled = true;
    try {
      const found = await askText("/Members/Results.aspx?" + next);
      if (mine !== latest) return;
      if (design.portion) list.innerHTML = found;
      else button.outerHTML = found;
    } catch {
      button.disabled = false;
    }
  };

  const read = async address => {
    reader.innerHTML = "<p>Loading the document\u2026</p>";
    results.hidden = true;
    reader.hidden = false;
    try {
      reader.innerHTML = await askText(address + "&view=reader");
    } catch {
      reader.innerHTML = '<button type="button" id="~back">Back to results</button>' +
        '<p role="alert">The document could not be loaded. Please try again.</p>';
    }
    scrollTo(0, 0);
  };

  refine.addEventListener("submit", event => {
    event.preventDefault();
    refresh();
  });
  refine.addEventListener("change", event => event.target.id === "~order" && refresh());
  list.addEventListener("click", event => {
    const link = event.target.closest("h3 a");
    const { document: id, find } = event.target.closest("h3")?.dataset ?? {};
    if (id) read("/Members/NoteView.aspx?" + new URLSearchParams({ doc: id, find }));
    if (event.target.id === "~more") more(event.target);
    if (!link || event.ctrlKey || event.metaKey || event.shiftKey) return;
    event.preventDefault();
    read(link.href);
  });
  reader.addEventListener("click", event => {
    if (event.target.id !== "~back") return;
    reader.hidden = true;
    results.hidden = false;
  });

  refresh().then(async () => {
    if (!list.querySelector("h3")) return;
    await pause(Number(refine.dataset.pause));
    part("~filters").innerHTML = await askText("/Members/Filters.aspx?" + query());
    if (design.row_after) await appearOneByOne([...part("~filters").querySelectorAll(":scope > ul > li")]);
  });
}

if (part("~finder")) {
  const finder = part("~finder"), outcome = part("~outcome");
  finder.addEventListener("submit", event => {
    event.preventDefault();
    // Waits in place: a window opened after a pause counts as an unwanted pop-up.
    const search = new XMLHttpRequest();
    search.open("GET", "/Members/Citation.aspx?" + new URLSearchParams(new FormData(finder)), false);
    try {
      search.send();
    } catch { /* the status stays 0 */ }
    if (search.status === 401) location.reload();
    else if (search.status === 404) outcome.textContent = "No document has this citation.";
    else if (search.status !== 200) outcome.textContent = "The search failed. Please try again.";
    else openNote(finder.dataset.way, search.responseText);
  });
  const openNote = (way, address) => {
    const opened = way === "blocked" ? null : open(way === "blank" ? "" : address);
    if (opened && way === "blank") opened.location = address;
    outcome.textContent = opened ? "" : "Your browser has blocked a pop-up window. Please allow pop-ups for this site.";
  };
}

if (part("~print")) {
  const print = part("~print"), outcome = part("~outcome");
  print.addEventListener("change", () => {
    part("~truly").required = part("~whole").checked;
  });
  print.addEventListener("submit", async event => {
    event.preventDefault();
    outcome.textContent = "Preparing the PDF\u2026";
    await pause(Number(print.dataset.pause));
    const address = "/Members/Download.aspx?" + new URLSearchParams(new FormData(print));
    try {
      if (print.dataset.way === "link") {
        location = address;
      } else {
        const link = document.createElement("a");
        link.href = URL.createObjectURL(await (await ask(address)).blob());
        link.download = print.dataset.file;
        link.click();
        setTimeout(() => URL.revokeObjectURL(link.href), 60000);
      }
      outcome.textContent = "Your PDF is ready.";
    } catch {
      outcome.textContent = "The PDF could not be prepared. Please try again.";
    }
  });
}
