// Runs in the pages of the research site, in a script world of its own, and answers the program's page commands.
// The site's ids, class names and field names mean nothing to it: it finds things as a person does, by their wording,
// labels, roles and order. When the site words something differently, this table is what to correct.
(() => {
  "use strict";

  /** One pattern for several; none minds capital letters. */
  const any = (...patterns) => new RegExp(patterns.map(({ source }) => source).join("|"), "i");

  const wording = {
    // Signing in
    signIn: /^(member |user )?(sign|log) ?(in|on)( now| here)?$/i,
    signOut: /^((sign|log)( me)? ?(out|off)|exit)$/i,
    sendLogin: any(
      /^(member |user )?(sign|log) ?(in|on)\b(?!.*\b(with|using|via|by)\b)/,
      /^(submit|continue|enter|go|proceed)$/),
    otherWayIn:
      /^(?!.*(one[- ]?time|\botp|forgot|reset|change|send)).*(password|user ?name|\bmember\b|(another|other) way)/i,
    userName: /user|e-?mail|login|member|name/i,
    staySignedIn: /(keep|stay|remain).*(signed|logged) ?in|remember me/i,
    rejected: any(
      /(invalid|incorrect|wrong|unknown|rejected|(not|n't) (recogni[sz]e|know|accept)).{0,60}(user ?name|password|login)/,
      /(user ?name|password|login|credentials).{0,60}(invalid|incorrect|wrong|unknown|rejected|failed)/,
      /(user ?name|password|login|credentials).{0,60}not (recogni[sz]ed|correct|match|accepted|valid)/,
      // Not what "will be locked"
      /\b(account|login|user ?(name|id))\b.{0,60}(?<! be )\b(locked|blocked|suspended|disabled)\b/,
      /(?<! be )\b(locked|blocked)\b.{0,40}\b(account|login|user ?(name|id))\b/,
      /\b(account|user( ?(name|id))?)\b.{0,40}(?<! be )\b(deactivated|does(n't| not) exist|not found)\b/,
      /(too many|exceeded) (\w+ ){0,6}(attempts|tries)\b(?! (will|may|can|could))/,
      /\b(attempts|tries) (have been |were )?(exceeded|exhausted)\b/),
    code: any(
      /one[- ]?time|\botp\b/,
      // Not "Code of Criminal Procedure" or "Code / Act"
      /^code\b(?! ?[/&]| (of|or|and|section)\b)/,
      /\b(pass|verification|security|authentication|authenticator|login)[- ]?code\b/),
    captcha: any(
      /^(re|h)?captcha\b|\b(enter|type|solve|complete|tick|pass)\b.{0,30}captcha\b/,
      /\b(type|enter)\b.{0,20}\b(characters|letters|digits|text)\b.{0,10}\b(you see|shown|displayed)\b/,
      /\bnot a robot\b|\byou('re| are) (a )?human\b/,
      /\b(characters|letters|digits|numbers|words?|text|code)\b.{0,40}\b(in|on|from) the (image|picture)\b/),
    codeReceiver: /^(enter |your |registered )*(mobile|phone|e-?mail|user)/i,
    secondFactor: /(two|2|second|multi)[- ]?(factor|step)|\b[2m]fa\b|authenticator/i,
    remembered: /\bnot you\b|\bcontinue as\b|\b(another|different) account\b|\bremember(s|ed)\b/i,
    otherSession: any(
      /(already|still|currently) (signed|logged) ?in\b(?! as\b)/,
      /(signed|logged) ?in (elsewhere|somewhere|on another|from another)/,
      /(other|another|existing|active) (sign-?in|login)\b/,
      // Not "Previous login: 4 May, 10:15"
      /(previous|earlier) (sign-?in|login)\b(?! ?([:–-]|was|on|at|\d))/,
      /(other|another|previous|existing|active|earlier) (device|computer|browser)\b/,
      /(other|another|previous|existing|active|earlier) session\b(?! (will|is about to|has|expire[sd]|end(s|ed))\b)/),
    endSession: [
      /\b(end|close|terminate|stop|disconnect|(log|sign) ?(out|off))\b.*\b(session|device|there|other|previous)/i,
      /^(yes|continue|proceed|ok|confirm|(sign|log) ?in|use)\b/i,
    ],

    // Searching
    words: /key ?word|search (for|terms?|words?|text)|\bwords\b|query|find/i,
    modes: {
      allWords: /\ball\b.*\b(words|terms)/i,
      phrase: /phrase/i,
      anyWords: /\b(any|some)\b.*\b(words?|terms?)/i,
      boolean: /boolean|operators|connectors/i,
    },
    synonyms: /synonym|\bstem|word (forms|variations|endings)/i,
    year: /\byears?\b|\byyyy\b/i,
    from: /\b(from|after|since|start|first)\b/i,
    to: /\b(to|until|till|before|end|last)\b/i,
    search: /^(search|find|go|submit|look up)\b/i,
    citation: /citation|cite/i,

    // Results
    noResults: any(
      /\b(no|0|zero) (matching |relevant )?(results?|records?|matches|hits|entries)\b(?! (selected|saved|marked))/,
      /\b(no|0|zero) (matching |relevant )?(documents?|judge?ments?|cases)\b(?! (selected|saved|marked))/,
      /nothing (was |were )?(found|match)|(not|n't) (match|find|return|produce|yield) any\b/,
      /\bno data (available|found)\b/),
    // Beside it, "No documents" is said of something else, such as a folder.
    someResults: /(?<![\d,.])[1-9][\d,]* (results|records|hits)\b(?! ?(\/|per|an?|selected|saved|marked)\b)/i,
    busy: any(
      /^(loading|please wait|searching|updating|one moment)\b[^:]{0,30}(…|\.\.\.)$/,
      /^(loading|please wait|searching)\.?$/),
    listing: /^(loading|fetching|finding|getting)\b.{0,15}\b(results|documents|judge?ments|cases)\b|^searching\b/i,
    // Above a list that nobody has searched for
    suggested: any(
      /^(latest|recent|new|today's)\b.{0,20}\b(judge?ments?|cases|decisions|orders|documents)$/,
      /^(popular|trending|featured|recommended|suggested|related|similar)\b.{0,20}\b(judge?ments?|cases|documents)$/,
      /^(most|recently|newly) (read|viewed|cited|added|reported)\b.{0,20}$/,
      /^(you|others|people) (may|might)? ?also\b.{0,20}$|^judge?ment of the (day|week|month)$/),
    within: /(within|in|among|inside|these|search) (the |these |your |all )?results/i,
    more: any(
      /^((load|show|see|view|get)\b.{0,15}\bmore|more)\b.{0,3}(\d|results|judge?ments|cases|documents|$)/,
      /^(load|show|see|view|get)\b(?!.*\bnext\b).*\bresults$/),
    next: /^next\b|\bnext\b.{0,10}\b(results|judge?ments|cases|documents|page)\b/i,
    backToResults: /back to (the )?(results|list)|^close( (the )?(judge?ment|document|reader))?$/i,
    filters: /^(filter|refine|narrow)/i,
    sendWithin: /^(search|find|go|submit|apply|refine)\b/i,
    apply: /^apply\b|^(update|refine|filter)( results)?$/i,
    sort: /^(sort|order|arrange)\b|\b(sort(ed)?|order(ed)?) by\b/i,
    orders: {
      relevance: /relevan/i,
      heading: /title|heading/i,
      partyName: /part(y|ies)/i,
      courtName: /court/i,
      chronological: /date|chronolog|newest|oldest|latest|recent|year/i,
      coram: /bench|coram|judges/i,
    },
    directions: {
      Asc: /\basc|\ba\b.{1,4}\bz\b|↑|▲/i,
      Desc: /\bdesc|\bz\b.{1,4}\ba\b|↓|▼/i,
      Oldest: /old|earliest|\basc|↑|▲/i,
      Latest: /new|latest|recent|\bdesc|↓|▼/i,
      Smallest: /small|fewest|low.*high|\basc|↑|▲/i,
      Largest: /large|big|most|high.*low|\bdesc|↓|▼/i,
    },

    // Documents
    parties: /\S\s+v(s|ersus)?\.?\s+\S|^(in )?re\b:? \S/i,
    versus: /^v(s|ersus)?\.?$/i,
    role: /[\s.…_-]*\b(appellant|petitioner|respondent|plaintiff|defendant|applicant|accused)(s|\(s\))?\W*$/i,
    // What leads from a case to others, as in "Overruled by (2005) 1 SCC 1". "|" stands for a citation.
    otherCases: new RegExp(
      "\\b((overrul|revers|affirm|approv|disapprov|follow|distinguish|explain|consider|doubt|dissent)[a-z]*|" +
      "appl(ied|ying)|rel(ied|ying)|referred|quot(ed|ing)|cit(ed|ing)(?! as)|(up)?held|set aside|see|cf|contra)\\b" +
      "(?=[^·•;]*\\||( also| up)* ?(by|in|on|to|with|from)\\b|\\W*$)|\\b(from|against|arising|impugned)\\b", "i"),
    inThe: /^(in|before) the /i,
    leadsOn: /(\b(by|in|on|to|with|from|also)|:)\W*$/i,
    court: /\b(court|tribunal|commission|board|authority|privy council|house of lords)\b/i,
    caseNumber: any(
      /\b(appeal|petition|suit|application|case|reference|writ|slp|w\.?p\.?)\b.*\bno\b.*\d/,
      /\bno\.?\s*\d+.*\bof\s+\d{4}/),
    judgement: /^(judge?ment|order|decision|ruling|case law)s?\b/i,
    otherKind: any(
      /^(article|act|statute|rule|notification|circular|bill|treaty)s?\b/,
      /^(commentary|journal|editorial|news|note|book|form)s?\b/,
      /^case (note|comment)s?\b/),
    labels: {
      documentId: /^(doc(ument)?\.?\s*(id|no|number|identifier)|doi|id)\b\.?/i,
      citation: /^(equivalent |parallel |neutral )?(citations?|cited as)\b/i,
      court: /^(court|forum)\b/i,
      kind: /^((kind|type)( of document)?|document (type|kind)|category)\b/i,
      caseNumber: /^(case|appeal|petition)\s*(no|number)s?\b\.?/i,
    },
    // What a date stands for is said before it.
    day: /\b(on|dated?)\W*$/i,
    decided: /pronounce|deliver|deci[ds]|judge?ment|\bdate/i,
    notDecided: /reserv|\bhear|argu|\bfil(ed|ing)|institut|admitted|impugned|upload|modified|overrul|revers/i,
    // Words that stand beside facts; several others make a sentence.
    beside: any(
      /^(of|the|and|on|in|at|by|for|to|as|nos?|with|others?)$/,
      /^(dated?|decided|reported|delivered|pronounced|reserved|citations?)$/),
    // A heading may go on after the name of a section. A line that is no heading is one only if it says no more.
    sections: [
      ["headnote", /^head ?notes?\b/i],
      ["digest_note", /^digest( notes?)?\b/i],
      ["excerpt", /^(excerpts?|extracts?|matching (passages|paragraphs))\b/i],
      ["other", any(
        /^(related|similar|citing|cited|other) (cases|documents|judge?ments|articles)\b/,
        /^(cases|authorities|judge?ments) (referred|cited|relied)( (up)?on| to)?\b/,
        /^((chronological|alphabetical) )?(list|table|index) of (cases|authorities|judge?ments|citations)\b/,
        /^(cited (by|in)|references|footnotes|see also)\b/)],
      ["judgment", any(
        /^((the|full|complete|oral|common|final|dissenting|concurring) )*(text|judge?ment|order|opinion)( text)?$/,
        /^(c\.? ?a\.? ?v\.? )?(judge?ment|order)( (and|&) (judge?ment|order|decree))?( ?\((as )?per\b[^)]*\))?$/,
        /^(text|judge?ment|order|opinion)( \(oral\)| of the \w+)$/,
        /^(j u d g (e )?m e n t|o r d e r)$/)],
    ],
    // Where a judgement begins without a heading, as with "Rao, J.— Leave granted."
    delivered: /^the (judge?ment|order|opinion)s? of .{0,60}\b(delivered|pronounced) by\b/i,
    author: /^(?!\(?per\b)[^—–:]{2,60}, ?(a\.? ?)?(c\.? ?)?j\.? ?(\([^)]*\) ?)?[—–:-]+ ?\S.*\p{Ll}{2}/iu,
    noise: any(/^(©|subscribe to|please (login|log in|sign in)|copyright)/, /all rights reserved/),
    partOnly: any(
      /(log ?in|sign ?in|subscribe).{0,20} to (read|view|see) the (full|whole|complete|rest|remaining)/,
      /(only|just) (a part|an extract|the beginning) (of|is)|preview only/),

    // Saving a judgement
    saveDocument: /^save (the |this )?(document|judge?ment)/i,
    fullScreen: /full ?screen/i,
    truePrint: /true ?print/i,
    allPages: /^(all|every|full|entire|whole|complete)\b/i,
    pages: [/(\d[\d,]*)\s*(?:pages?|pp)\b/i, /\bpages?\b.*?(\d[\d,]*)\D*$/i],
    pageRange: /\bpages?\b/i,
    save: /^save\b/i,
    confirm: /^(yes|ok|confirm|continue|proceed|i (agree|confirm)|save|print)\b/i,
    notSaved: any(
      /\b(pdf|document|file|download)\b.{0,40}\b((could|can) ?not|couldn't|can't|not available|failed)\b/,
      /\b(unable|(could|can) ?not|couldn't|can't|failed|error)\b.{0,40}\b(pdf|document|file|download)\b/),
  };

  // The program shows these texts as they stand, and one general text for any other.
  const failures = {
    passwordForm: "SCC password login form was not visible.",
    loginButton: "SCC login button was not found.",
    otherAccount: "SCC remembers another account. Log out in SCC before retrying the saved login.",
    searchPage: "SCC keyword search page is not loaded.",
    citationPage: "SCC Find by Citation page is not loaded.",
    citationButton: "Find by Citation submit button was not found.",
    pageState: "Timed out waiting for SCC page state.",
    results: "Timed out waiting for SCC results.",
  };

  const limits = { results: 500, paragraphs: 400, headnotes: 200, text: 30_000, shortest: 30 };
  // What a request that leaves it open gets.
  const usual = { documents: 10, matches: 10 };

  // Outlives a second run of this script in the same page.
  const memory = typeof window.__velmorSCC === "function" ? window.__velmorSCC.memory : {
    facetPaths: [],
    leftAt: -Infinity,
    opened: { doi: "", title: "" },
    progress: { stage: "reading", totalSources: 0, currentSource: 0, completedSources: 0 },
  };

  // ---- Time -------------------------------------------------------------------------------------------------------

  const pause = (milliseconds) => new Promise((done) => setTimeout(done, milliseconds));

  /** What `look` finds, as soon as it finds something. After so many seconds it fails, or without a text gives up. */
  async function until(look, seconds, failure) {
    for (const end = performance.now() + seconds * 1000; ; await pause(50)) {
      const found = look();
      if (found) return found;
      if (performance.now() < end) continue;
      if (failure) throw new Error(failure);
      return null;
    }
  }

  // A load that has stood still for a minute is over, and the page stays.
  const isLeaving = () => performance.now() - memory.leftAt < 60_000;

  /**
   * Presses what leads to another page. Ends while this one still lives, which from then on has no state to tell, or
   * once `answered` sees that the site has answered in place. False when neither happens in time.
   */
  const leave = (press, answered, seconds) => new Promise((done) => {
    const leaving = (event) => {
      if (!event.isTrusted) return;
      memory.leftAt = performance.now();
      done(true);
    };
    addEventListener("beforeunload", leaving);
    addEventListener("pageshow", () => { memory.leftAt = -Infinity; }, { once: true });
    press();
    until(answered, seconds).then((found) => {
      removeEventListener("beforeunload", leaving);
      done(Boolean(found));
    });
  });

  // ---- Reading as a person does -----------------------------------------------------------------------------------

  const BLOCKS = "address, article, aside, blockquote, body, br, caption, center, dd, details, dialog, div, dl, dt, " +
    "fieldset, figure, footer, form, h1, h2, h3, h4, h5, h6, header, hr, legend, li, main, nav, ol, p, pre, section, " +
    "summary, table, tbody, td, tfoot, th, thead, tr, ul";
  const SILENT =
    "button, del, noscript, option, s, script, select, strike, style, svg, template, textarea, title";

  /** Without what nobody sees. Joiners stay within a word: Indian scripts are spelled with them. */
  const tidy = (text) =>
    text.replace(/[\u00ad\u200b\u200e\u200f\ufeff]|(?<!\S)[\u200c\u200d]/g, "").replace(/\s+/g, " ").trim();

  /** Documents that were only fetched have no layout; there, what says so is hidden. */
  const shown = (element) =>
    element.ownerDocument === document && element.isConnected
      ? element.checkVisibility({ visibilityProperty: true })
      : !element.hidden && element.style?.display !== "none";

  /** Whether an element begins in the middle of a word or number: converted paragraphs are cut into pieces anywhere. */
  function goesOn({ text, block }, element) {
    const next = element.textContent;
    if (isRaised(element)) return true;
    if (/\d$/.test(text) && /^\d/.test(next)) {
      const isNumber = (piece) => /^\d+$/.test(piece);
      return isProse(block.textContent) && (isNumber(next) || isNumber(element.previousSibling.textContent));
    }
    return block.matches("p") && /[\p{L}\p{M}]$/u.test(text.slice(-2)) && /^[\p{Ll}\p{Lo}\p{M}]/u.test(next);
  }

  /** The sign of a footnote, which would else join the number before it. */
  function isRaised(element) {
    const isSign = element.matches("a[href^='#']") && /^\[?\d{1,3}\]?$/.test(element.textContent);
    return element.matches("sup") || element.style?.verticalAlign === "super" ||
      (isSign && /[\p{L}\d]$/u.test(element.previousSibling?.data ?? ""));
  }
  const raise = (text) => text.replace(/\d/g, (digit) => "⁰¹²³⁴⁵⁶⁷⁸⁹"[digit]);

  const sentenceWords = (text) =>
    (text.match(/(?<![\p{L}'’.])\p{Ll}{2,}(?!\p{L})/gu) ?? []).filter((word) => !wording.beside.test(word));
  /** Whether a text is made of sentences, or cut out of one, unlike what tells of a case. */
  const isProse = (text) => /^(…|\.\.\.)|(…|\.\.\.)$/.test(text) || sentenceWords(text).length > 2;

  /** The lines that a person sees in an element, each with the block that holds it and the line breaks before it. */
  function linesOf(root, isSeen = shown) {
    const lines = [];
    let line = null;
    let breaks = 0;
    const end = () => {
      line = null;
      ++breaks;
    };
    const add = (text, block) => {
      if (!line && !text.trim()) return;
      if (!line) lines.push(line = { text: "", block, breaks });
      line.text += text;
      breaks = 0;
    };
    const visit = (node, block, write = (text) => text) => {
      for (const child of node.childNodes) {
        if (child.nodeType === Node.TEXT_NODE) {
          const texts = write(child.data).split(block.matches("pre") ? "\n" : /$^/);
          for (const [place, text] of texts.entries()) {
            if (place) end();
            add(text, block);
          }
        } else if (child.nodeType === Node.ELEMENT_NODE && !child.matches(SILENT) && isSeen(child)) {
          // Two elements side by side without a word between them are two things, such as a court and a date.
          const apart = child.matches(BLOCKS);
          if (child.matches("br")) end();
          const follows = child.previousSibling?.nodeType === Node.ELEMENT_NODE;
          if (apart || (follows && !(line && goesOn(line, child)))) line = null;
          visit(child, apart ? child : block, isRaised(child) ? raise : write);
          if (apart) line = null;
        }
      }
    };
    visit(root, root);
    for (const each of lines) each.text = tidy(each.text);
    return lines.filter(({ text }) => text);
  }

  const textOf = (root) => linesOf(root).map(({ text }) => text).join(" ");

  /** What a control is called, for those who see it and those who hear it. */
  function nameOf(element) {
    const isField = element.matches("input, select, textarea");
    const label = element.getAttribute("aria-labelledby");
    const spoken = label && label.split(/\s+/).map((id) => element.ownerDocument.getElementById(id)).filter(Boolean);
    const written = () => {
      if (!isField) return textOf(element);
      if (element.matches("[type=submit], [type=button]")) return element.value || "Submit";
      return [...(element.labels ?? [])].map(textOf).join(" ");
    };
    return tidy(spoken?.map(textOf).join(" ") || element.getAttribute("aria-label") || written() ||
      element.placeholder || element.alt || element.title || (isField ? textBefore(element) : ""));
  }

  /** The words just before a field that has no label of its own, as in the cell to its left. */
  function textBefore(field) {
    for (let around = field, steps = 0; around && steps < 3; around = around.parentElement, ++steps) {
      for (let before = around.previousSibling; before; before = before.previousSibling) {
        const text = before.nodeType === Node.ELEMENT_NODE ? textOf(before) : tidy(before.data ?? "");
        if (text) return text;
      }
    }
    return "";
  }

  /** The closest surroundings of an element that say something, as long as a person takes both in at one glance. */
  function near(element, pattern, most = 1500) {
    for (let around = element; around && around !== document.documentElement; around = around.parentElement) {
      const text = around.textContent.length < 20_000 ? textOf(around) : null;
      if (text === null || text.length > most) return null;
      if (pattern.test(text)) return around;
    }
    return null;
  }

  /** The smallest part of the page around an element that has what is sought; without an element the whole page. */
  function around(element, has) {
    let part = element;
    while (part && !has(part)) part = part.parentElement;
    return part ?? document;
  }

  /** What has nothing to do with the page that it stands on. */
  const MARGIN = "aside, footer, header, nav, [role=banner], [role=complementary], [role=contentinfo], " +
    "[role=navigation]";

  /** Without what stands at the top of every page, such as a quick search or a newsletter. */
  const ownOnes = (elements) =>
    elements.filter((element) => !element.closest("header, nav, [role=banner], [role=navigation]"));

  const all = (selector, root = document) => [...root.querySelectorAll(selector)].filter(shown);
  const PRESSED = "button, a, summary, input[type=submit], input[type=button], input[type=image], [role=button], " +
    "[role=link], [role=tab], [role=menuitem], [onclick]";
  const isEnabled = (control) => !control.disabled && control.getAttribute("aria-disabled") !== "true";

  /** The first control with such a name; of several patterns, the earlier counts more. */
  function controlNamed(patterns, root = document) {
    const controls = all(PRESSED, root).filter(isEnabled).map((control) => [control, nameOf(control)]);
    for (const pattern of [patterns].flat()) {
      const found = controls.find(([, name]) => pattern.test(name));
      if (found) return found[0];
    }
    return null;
  }

  /** The button that sends a field: the nearest around it, and rather one that follows. */
  function buttonFor(field, pattern) {
    const follows = (button) => field.compareDocumentPosition(button) & Node.DOCUMENT_POSITION_FOLLOWING;
    let found = null;
    for (let around = field.parentElement; around && !(found && follows(found)); around = around.parentElement) {
      const buttons = all("button, input[type=submit], input[type=image], [role=button]", around)
        .filter((button) => isEnabled(button) && pattern.test(nameOf(button)));
      found = buttons.find(follows) ?? found ?? buttons[0];
    }
    return found;
  }

  const fields = () => all("input, textarea").filter((field) =>
    field.matches("textarea, :not([type]), [type=text], [type=search], [type=email], [type=tel], [type=number], " +
      "[type=password]"));

  /** Reads the page anew only when it has changed: a list of hundreds takes its time. */
  function untilChanged(read) {
    let known = null;
    const observer = new MutationObserver(() => { known = null; });
    return () => {
      if (observer.takeRecords().length) known = null;
      observer.observe(document, { subtree: true, childList: true, characterData: true, attributes: true });
      known ??= read();
      return known;
    };
  }

  const pageLines = untilChanged(() => linesOf(document.body));

  // ---- Acting as a person does ------------------------------------------------------------------------------------

  function fill(field, value) {
    field.focus();
    field.value = value;
    field.dispatchEvent(new InputEvent("input", { bubbles: true, inputType: "insertText", data: String(value) }));
    field.dispatchEvent(new Event("change", { bubbles: true }));
  }

  const isOn = (choice) => choice.matches("option") ? choice.selected : choice.checked ??
    ["aria-checked", "aria-selected", "aria-pressed"].some((name) => choice.getAttribute(name) === "true");

  function turn(choice, on = true) {
    if (isOn(choice) === on) return;
    if (!choice.matches("option")) return choice.click();
    const list = choice.closest("select");
    list.value = choice.value;
    list.dispatchEvent(new Event("input", { bubbles: true }));
    list.dispatchEvent(new Event("change", { bubbles: true }));
  }

  const CHOICES = "option, input[type=radio], input[type=checkbox], [role=radio], [role=checkbox], [role=option], " +
    "[role=tab], [role=menuitemradio], button[aria-pressed]";
  const choiceName = (choice) => choice.matches("option") ? tidy(choice.text) : nameOf(choice);

  /** A choice may be folded away: it counts all the same. */
  const choicesNamed = (pattern, root = document) =>
    [...root.querySelectorAll(CHOICES)].filter((choice) => pattern.test(choiceName(choice)));

  // ---- Signing in -------------------------------------------------------------------------------------------------

  /** The password goes to this site or nowhere. */
  function staysHere(field) {
    const target = field.form && Element.prototype.getAttribute.call(field.form, "action");
    return new URL(target || location, document.baseURI).origin === location.origin;
  }

  /** What only a person can answer. A newsletter in the margin may ask for it too. */
  const codeField = () => fields().find((field) => {
    const name = nameOf(field);
    return (wording.code.test(name) && !wording.codeReceiver.test(name)) ||
      (wording.captcha.test(name) && !field.closest(MARGIN));
  });
  const passwordField = () =>
    fields().find((field) => field.type === "password" && !wording.code.test(nameOf(field)) && staysHere(field));

  /** The button that ends the session elsewhere, below a sentence that tells of it. */
  function sessionOffer() {
    const named = all(PRESSED).filter(isEnabled).map((control) => [control, nameOf(control)]);
    return wording.endSession.flatMap((pattern) => named.filter(([, name]) => pattern.test(name)))
      .map(([control]) => control).find((control) => near(control, wording.otherSession, 800) && !isInEntry(control));
  }

  /** Narrow pages fold the way out into a menu. */
  const canSignOut = () =>
    [...document.querySelectorAll(PRESSED)].some((control) =>
      wording.signOut.test(tidy(control.textContent || control.value || control.getAttribute("aria-label") || "")));
  const remembersAccount = () => all(PRESSED).some((control) => {
    const name = nameOf(control);
    return wording.remembered.test(name) || (wording.signOut.test(name) && near(control, wording.remembered, 400));
  });

  function signInState() {
    if (isLeaving() || !document.body) return "unknown";
    if (sessionOffer()) return "session_conflict";
    const code = codeField();
    const password = passwordField();
    const hasForm = password || remembersAccount() || (!canSignOut() && controlNamed(wording.otherWayIn));
    const asksToSignIn = hasForm || controlNamed(wording.signIn);
    if (!code && !asksToSignIn && canSignOut()) return "authenticated";

    // What else a page says before anybody is signed in is short. Judgements speak of blocked accounts too.
    const isJudgement = Boolean(openDocument()?.isJudgement);
    const said = isJudgement ? [] : pageLines().filter(({ text, block }) => text.length < 300 && !isInEntry(block));
    const says = (pattern) => said.some(({ text }) => pattern.test(text));
    const isAsked = code || said.some(({ text, block }) => wording.captcha.test(text) && !block.closest(MARGIN));
    if (isAsked || !asksToSignIn) {
      if (says(wording.secondFactor)) return "needs_2fa";
      if (isAsked) return "needs_otp";
    }
    if (says(wording.rejected)) return "invalid_login";
    const isMembersPage = location.pathname.startsWith("/Members");
    if (hasForm || (asksToSignIn && isMembersPage)) return "login_required";
    if (asksToSignIn) return "anonymous";
    // Below /Members, whoever is not signed in finds the form in place of what the page is for.
    const isUseful = fields().length || isAt(paths.document) || isAt(paths.print);
    return isMembersPage && isUseful && !isBusy() ? "authenticated" : "unknown";
  }

  const arrival = performance.now();

  /** A page that has just come can offer to sign in until it knows who is there. */
  async function steadySignInState() {
    const offers = () => !passwordField() && ["anonymous", "login_required"].includes(signInState());
    await until(() => performance.now() - arrival > 3000 || !offers(), 3);
    return { state: signInState() };
  }

  /** Brings out the form for a password, which may be hidden behind another way to sign in. */
  async function showPasswordField() {
    await until(passwordField, 0.5);
    const isForeign = () => fields().some((field) => field.type === "password" && !staysHere(field));
    for (const way of [wording.otherWayIn, wording.signIn, wording.otherWayIn]) {
      if (passwordField()) return passwordField();
      const control = !isForeign() && !isLeaving() && controlNamed(way);
      if (control) await leave(() => control.click(), passwordField, 2);
    }
    if (passwordField() && !isLeaving()) return passwordField();
    throw new Error(remembersAccount() ? failures.otherAccount : failures.passwordForm);
  }

  /** The field for the name that goes with a password: the last one before it. */
  const userFieldBefore = (password) => fields().filter((field) =>
    field.type !== "password" && wording.userName.test(nameOf(field)) &&
    password.compareDocumentPosition(field) & Node.DOCUMENT_POSITION_PRECEDING).at(-1);

  async function login({ credentials: { username, password } }) {
    const passwordInput = await showPasswordField();
    const userInput = userFieldBefore(passwordInput);
    if (userInput && !userInput.readOnly && !userInput.disabled) {
      fill(userInput, username);
    } else {
      const remembered = userInput ? userInput.value : textOf(document.body);
      if (!remembered.toLowerCase().includes(username.toLowerCase())) throw new Error(failures.otherAccount);
    }
    fill(passwordInput, password);
    choicesNamed(wording.staySignedIn).filter(shown).slice(0, 1).forEach((choice) => turn(choice));

    const button = await until(() => buttonFor(passwordInput, wording.sendLogin), 2);
    if (!button) {
      fill(passwordInput, "");
      throw new Error(failures.loginButton);
    }
    const before = signInState();
    await leave(() => button.click(), () => !["unknown", before].includes(signInState()), 20);
  }

  async function closePreviousSession() {
    const button = await until(sessionOffer, 5, "No other session is offered to be ended.");
    await leave(() => button.click(), () => !sessionOffer(), 20);
  }

  // ---- Searching --------------------------------------------------------------------------------------------------

  const paths = {
    search: "/Members/Search.aspx",
    results: "/Members/SearchResult.aspx",
    findByCitation: "/Members/FindByCitation.aspx",
    document: "/Members/NoteView.aspx",
    print: "/Members/Print.aspx",
  };
  const isAt = (path) => location.pathname === path;
  const remarks = (warnings) => (warnings.length ? { warnings } : {});

  /** The fields for a range of years, its first end before its second. */
  function yearFields() {
    const isEnd = (field) => [wording.from, wording.to].some((end) => end.test(nameOf(field)));
    const ends = [...document.querySelectorAll("input:not([type=hidden], [type=radio], [type=checkbox]), select")]
      .filter((field) => wording.year.test(`${nameOf(field)} ${field.placeholder ?? ""} ${groupOf(field)}`) ||
        (isEnd(field) && near(field, wording.year, 300)));
    const named = (pattern) => ends.find((field) => pattern.test(nameOf(field)));
    return [named(wording.from) ?? ends[0], named(wording.to) ?? ends[1]];
  }

  const groupOf = (field) => {
    const group = field.closest("fieldset, [role=group]");
    return group ? tidy(group.querySelector("legend")?.textContent ?? group.getAttribute("aria-label") ?? "") : "";
  };

  /** Types a year, or picks it from a list. None means any. */
  function enter(field, year = "") {
    if (!field) return false;
    if (!field.matches("select")) {
      fill(field, year);
      return field.value === String(year);
    }
    const option = [...field.options].find(({ text }) => (year ? tidy(text) === String(year) : !/\d/.test(text)));
    if (option) turn(option);
    return Boolean(option);
  }

  function wordsField() {
    if (!isAt(paths.search)) return null;
    const written = fields().filter((field) =>
      !field.matches("[type=password], [type=number]") && !wording.year.test(nameOf(field)));
    // A quick search has no modes.
    const [mode] = Object.values(wording.modes).flatMap((name) => choicesNamed(name));
    const form = around(mode, (part) => written.some((field) => part.contains(field)));
    const typed = written.filter((field) => form.contains(field));
    const meant = typed.filter((field) => wording.words.test(nameOf(field)));
    return ownOnes(meant)[0] ?? meant[0] ?? ownOnes(typed).find((field) => buttonFor(field, wording.search));
  }

  async function runKeywordSearch({ request }) {
    const field = await until(() => !passwordField() && !codeField() && wordsField(), 5, failures.searchPage);
    const missing = [];
    const expect = (honoured, option) => { if (!honoured) missing.push(`SCC does not offer ${option}.`); };

    if (request.searchMode) {
      const [mode] = choicesNamed(wording.modes[request.searchMode] ?? /^$/);
      if (mode) turn(mode);
      expect(mode, `the search mode ${request.searchMode}`);
    }
    if (typeof request.includeSynonyms === "boolean") {
      const choices = choicesNamed(wording.synonyms);
      choices.forEach((choice) => turn(choice, request.includeSynonyms));
      expect(choices.length || !request.includeSynonyms, "synonyms");
    }
    const [first, last] = yearFields();
    for (const [end, year] of [[first, request.yearFrom], [last, request.yearTo]]) {
      if (year) expect(enter(end, year), `the year ${year}`);
      // That of an earlier search can still be there.
      else if (/\d{4}/.test(end?.selectedOptions?.[0].text ?? end?.value)) enter(end);
    }
    fill(field, request.query);

    const button = buttonFor(field, wording.search);
    if (!button) throw new Error(failures.searchPage);
    const left = await leave(() => button.click(), () => isAt(paths.results), 30);
    if (!left) throw new Error(failures.results);
    return remarks(missing);
  }

  // ---- The list of results ----------------------------------------------------------------------------------------

  const YEAR = "(?:1[89]|20)\\d\\d";
  const VOLUME = "(?: \\(?\\d{1,3}\\)?)?";
  const REPORTER = "(?: \\(?[A-Z][A-Za-z.&()-]*)";
  // Short orders share a page, and a number in brackets tells them apart.
  const PAGE = " (?:J-)?\\d{1,6}\\b(?:\\(\\d{1,2}\\)| \\(\\d{1,2}\\)(?= *(?:$|[\\n.,;:|·\\])–—-])))?";
  const CITATION = new RegExp([
    // "(2019) 4 SCC 512", "2021 SCC OnLine Del 77", "1992 Supp (3) SCC 217", "(1868) LR 3 HL 330"
    `[([]?\\b${YEAR}\\b[)\\]]?${VOLUME}(?= (?:[^\\d]{0,40}[A-Z]\\.?[A-Z]|Supreme Court Cases|Supp))` +
      `(?: (?:Supp[a-z.]*|I?L\\.?R\\.?)${VOLUME})?${REPORTER}{1,5}${PAGE}`,
    // "(2001) 104 Comp Cas 1"
    `[([]${YEAR}[)\\]] \\d{1,3}(?: [A-Z][A-Za-z.]*){1,3}${PAGE}`,
    // "AIR 1973 SC 1461", "ILR (1968) 1 Del 59"
    `\\b(?:[A-Z]{2,}|(?:[A-Z]\\.){2,}) [([]?${YEAR}[)\\]]?${VOLUME}${REPORTER}{1,4}${PAGE}`,
    // "2023:DHC:1234-DB"
    "\\b20\\d\\d:[A-Z-]+:\\d+(?:-[A-Z]+)?\\b",
  ].join("|"), "g");
  const MONTHS = ["jan", "feb", "mar", "apr", "may", "jun", "jul", "aug", "sep", "oct", "nov", "dec"];
  const MONTH = "(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*\\.?";
  const DATE = new RegExp(
    `\\b\\d{1,2}(?:st|nd|rd|th)?(?: day of)?[ -]${MONTH},?[ -]\\d{4}\\b|` +
    `\\b${MONTH} \\d{1,2}(?:st|nd|rd|th)?,? \\d{4}\\b|` +
    "\\b\\d{4}-\\d\\d-\\d\\d(?!\\d)|\\b\\d{1,2}[./-]\\d{1,2}[./-]\\d{4}\\b", "gi");

  const citationsIn = (text) => text.match(CITATION) ?? [];
  const datesIn = (text) => text.match(DATE) ?? [];
  const withoutCitations = (text) => tidy(text.replace(CITATION, ""));

  /** The same for every spelling of a citation. */
  const citationKey = (citation) => tidy(citation.toLowerCase().replace(/supreme court cases/g, "scc")
    .replace(/\b(\p{L})\.(?=\p{L}\b)/gu, "$1").replace(/[^\p{L}\p{N}]+/gu, " "));

  /** Year, month and day as one text, whichever way a date is written; days stand before months. */
  function dayOf(date) {
    const word = date.toLowerCase().match(/[a-z]{3,}/g)?.find((each) => MONTHS.includes(each.slice(0, 3)));
    const numbers = date.match(/\d+/g)?.map(Number) ?? [];
    if (numbers[0] > 999) return numbers.slice(0, 3).join("-");
    if (word) return [numbers[1], MONTHS.indexOf(word.slice(0, 3)) + 1, numbers[0]].join("-");
    return numbers.slice(0, 3).reverse().join("-");
  }

  /** Whether a link opens a document, and is no reference in the middle of a sentence. */
  function isTitle(link) {
    const name = nameOf(link);
    if (wording.fullScreen.test(name) || wording.saveDocument.test(name)) return false;
    const leads = link.pathname === paths.document || wording.parties.test(name) || citationsIn(name).length ||
      link.closest("h1, h2, h3, h4, h5, h6, [role=heading]");
    if (!leads) return false;
    const around = link.closest(BLOCKS)?.textContent.replace(link.textContent, "") ?? "";
    return (around.match(/\b[a-z]{2,}\b/g) ?? []).length < 12;
  }

  /**
   * The entries of the list: each holds a title that opens it, a citation and a date. What lacks one of them, but
   * stands among such entries, is one too.
   */
  const listings = untilChanged(() => {
    const CITED = 1, DATED = 2;
    const holds = new Map();
    const mark = (element, trait) => {
      for (let each = element; each && !(holds.get(each) & trait); each = each.parentElement) {
        holds.set(each, holds.get(each) | trait);
      }
    };
    for (const { text, block } of pageLines()) {
      if (citationsIn(text).length) mark(block, CITED);
      if (datesIn(text).length) mark(block, DATED);
    }
    const openers = all("a, button, input[type=button], [role=link], [role=button]");
    const titles = new Set(openers.filter(isTitle));
    const whole = new Set([...titles].map((title) => {
      let around = title;
      while (around && holds.get(around) !== (CITED | DATED)) around = around.parentElement;
      return around;
    }).filter(Boolean));
    const suggested = suggestedOf(whole);
    const lists = listsOf([...whole].filter((each) => !suggested.has(each)));

    const found = new Map();
    const weight = (opener) => (titles.has(opener) ? 1000 : 0) + opener.textContent.length;
    for (const opener of openers) {
      let row = opener;
      while (row && lists.get(row.parentElement) !== row.tagName) row = row.parentElement;
      if (holds.get(row) && !(found.has(row) && weight(found.get(row)) >= weight(opener))) found.set(row, opener);
    }
    return { results: [...found].map(([row, title]) => ({ row, title })), suggested };
  });
  const entries = () => listings().results;

  /**
   * The entries that nobody has searched for: they stand in the margin, or below a heading such as "Latest judgments".
   * A list that follows another without a word between them goes on with it.
   */
  function suggestedOf(entries) {
    const held = new Map();
    for (const each of entries) for (let up = each; up; up = up.parentElement) held.set(up, (held.get(up) ?? 0) + 1);
    const answers = new Map();
    const look = (part, hasWords) => {
      if (!part || part === document.body) return false;
      if (part.matches(MARGIN) || wording.suggested.test(part.getAttribute("aria-label") ?? "")) return true;
      let isApart = false;
      for (let above = part.previousElementSibling; above; above = above.previousElementSibling) {
        // What stands in the margin ends there.
        if (held.has(above) && above.matches(MARGIN)) continue;
        if (held.has(above)) {
          const isRow = held.get(above) === 1 && above.tagName === part.tagName;
          return !isApart && (isRow || !hasWords) && Boolean(answers.get(above));
        }
        if (above.matches(SILENT) || !shown(above)) continue;
        const text = above.textContent.length < 200 ? textOf(above) : "…";
        const isHeading = above.matches(HEADINGS) || above.querySelector(HEADINGS);
        // A link or button of that name leads to such a list elsewhere.
        const control = above.matches(PRESSED) ? above : above.querySelector(PRESSED);
        const isControl = !isHeading && control && textOf(control) === text;
        if (!isControl && wording.suggested.test(text)) return true;
        if (isHeading) return false;
        isApart ||= Boolean(text);
      }
      return isSuggested(part.parentElement, hasWords || isApart);
    };
    const isSuggested = (part, hasWords) => {
      const answer = look(part, hasWords);
      answers.set(part, answer);
      return answer;
    };
    return new Set([...entries].filter((each) => isSuggested(each, false)));
  }

  /** The lists that hold such entries, each with the kind of element that an entry is in it. */
  function listsOf(entries) {
    const whole = new Set(entries);
    const inside = new Map();
    for (const each of whole) {
      for (let up = each.parentElement; up; up = up.parentElement) inside.set(up, (inside.get(up) ?? 0) + 1);
    }
    // Whatever holds another one is a list itself. An entry reaches as far as it is alone.
    const single = [...whole].filter((each) => !inside.has(each));
    return new Map(single.map((each) => {
      let row = each.closest("li, tr, article, [role=listitem], [role=row], [role=article]") ?? each;
      while (single.length > 1 && inside.get(row.parentElement) === 1) row = row.parentElement;
      return [row.parentElement, row.tagName];
    }));
  }

  const entryRows = untilChanged(() => new Set([...entries().map(({ row }) => row), ...listings().suggested]));

  function isInEntry(element) {
    for (let up = element; up; up = up.parentElement) if (entryRows().has(up)) return true;
    return false;
  }

  /** What a row says beside its title. */
  function linesBeside(title, row) {
    const lines = linesOf(row);
    const names = linesOf(title).map(({ text }) => text);
    const at = lines.findIndex((_, index) => names.every((name, place) => lines[index + place]?.text === name));
    return at < 0 ? lines : lines.toSpliced(at, names.length);
  }

  /** Whether two texts name the same parties, one of them perhaps more briefly. */
  function sameParties(one, other) {
    const words = (text) => new Set(citationKey(withoutCitations(text)).match(/[\p{L}\p{M}]{3,}|\p{N}+/gu));
    const [fewer, more] = [words(one), words(other)].sort((first, second) => first.size - second.size);
    return fewer.size > 0 && [...fewer].every((word) => more.has(word));
  }

  /** A line as far as it does not lead to another case. */
  function ownPart(text) {
    const end = text.replace(CITATION, (citation) => "|".repeat(citation.length)).search(wording.otherCases);
    return end < 0 ? text : text.slice(0, end);
  }

  /** What lines say of the case itself. Others stand in sentences, with their parties, or after "overruled by". */
  function ownTexts(texts, title) {
    let leadsOn = false;
    return texts.map((text) => {
      const hasParties = wording.parties.test(text);
      if (leadsOn && (hasParties || citationsIn(text).length)) {
        leadsOn = !hasParties;
        return "";
      }
      const own = ownPart(text);
      leadsOn = own !== text && wording.leadsOn.test(text);
      const isSentence = isProse(text) || (citationsIn(own).length > 0 && sentenceWords(own).length > 0);
      return isSentence || (hasParties && !sameParties(own, title)) ? "" : own;
    });
  }

  /** The day of the decision, rather than the one on which it was reserved. */
  function decisionDate(texts) {
    const dates = texts.flatMap((text, index) => {
      let from = 0;
      return [...text.matchAll(DATE)].map(({ 0: date, index: at }) => {
        const before = text.slice(from, at);
        from = at + date.length;
        const above = texts[index - 1] ?? "";
        const label = before.trim() || above.length > 40 || datesIn(above).length ? before : above;
        return { date, label: label + (/^ ?\([^)]*/.exec(text.slice(from)) ?? "") };
      });
    }).filter(({ label }) => !wording.notDecided.test(label));
    return (dates.find(({ label }) => wording.decided.test(label)) ?? dates[0])?.date ?? "";
  }

  /** What the lines about a document tell of it, beside its title. */
  function factsOf(lines, title) {
    const texts = lines.map(({ text, block }) => {
      const cell = block.closest("td");
      const heading = cell?.closest("table").tHead?.rows[0]?.cells[cell.cellIndex];
      return heading ? `${tidy(heading.textContent)}: ${text}` : text;
    });
    const own = ownTexts(texts, title);
    const labelled = (label) => {
      for (const [index, text] of own.entries()) {
        if (!label.test(text)) continue;
        const [, colon, value] = /^\s*(:?)\s*(.*)$/.exec(text.replace(label, ""));
        if (!value) return own[index + 1];
        if (colon || label === wording.labels.documentId) return value;
      }
      return undefined;
    };
    // Several facts can stand in one line, with dots, commas or dashes between them. A party can be a court.
    const single = own.filter((text) => !wording.parties.test(text)).flatMap((text) =>
      text.replace(CITATION, "|").replace(DATE, "|").split(/\s*[|·•;,]\s*|\s[–—-]\s/)).filter(Boolean);
    const isCourt = (text) =>
      text.length < 100 && wording.court.test(text) && !/\d/.test(text) && !sentenceWords(text).length;
    const isKind = (text) => text.length < 40 && !wording.day.test(text) &&
      (wording.judgement.test(text) || wording.otherKind.test(text));
    const citations = citationsIn([title, ...own].join("\n"));
    const named = labelled(wording.labels.citation) ?? "";
    return {
      citations,
      citation: /\p{L}/u.test(named) && /\d/.test(named) ? named : citations[0] ?? "",
      court: labelled(wording.labels.court) || single.find(isCourt)?.replace(wording.inThe, "") || "",
      date: decisionDate([title, ...own]),
      dates: datesIn([title, ...texts].join("\n")),
      kind: labelled(wording.labels.kind) ?? single.find(isKind) ?? "",
      caseNumber: labelled(wording.labels.caseNumber) ?? texts.find((each) => wording.caseNumber.test(each)) ?? "",
      documentId: labelled(wording.labels.documentId) ?? "",
    };
  }

  /** A title as far as it names the parties, without the citation that may follow. */
  const partiesIn = (title) => title.split(citationsIn(title)[0] ?? "\n")[0].replace(/[\s,:;–—-]+$/, "") || title;

  /**
   * The document ids in addresses: the values in which these differ most, rather those with the name of an id, with
   * digits, and long ones.
   */
  function idsIn(addresses) {
    const queries = addresses.map((address) => new URL(address, location).searchParams);
    const weight = (name) => {
      const values = [...new Set(queries.map((query) => query.get(name) ?? ""))];
      return values.length * 1000 + (/^(doi|[a-z]*[-_]?(id|key|no))$/i.test(name) ? 100 : 0) +
        (/\d/.test(values[0]) ? 50 : 0) + Math.min(values[0].length, 49);
    };
    const names = new Set(queries.flatMap((query) => [...query.keys()]));
    const [name] = [...names].sort((one, other) => weight(other) - weight(one));
    return queries.map((query) => query.get(name) ?? "");
  }

  /** An address of this site, or nothing. */
  function siteAddress(link) {
    const written = link.getAttribute("href");
    if (!written || written.startsWith("#")) return "";
    const address = URL.canParse(written, document.baseURI) ? new URL(written, document.baseURI) : null;
    return address?.origin === location.origin ? address.href : "";
  }

  /** The results as they are listed, with what opens each. */
  async function readResults() {
    const found = await results();
    const links = found.map(({ title }) => siteAddress(title));
    const ids = idsIn(links);
    return found.map(({ row, title }, index) => {
      const facts = factsOf(linesBeside(title, row), nameOf(title));
      const marked = Object.values(title.dataset).find((value) => /\d/.test(value));
      const doi = facts.documentId || ids[index] || marked || citationKey(facts.citation);
      return { ...facts, doi, link: links[index], title: nameOf(title), rank: index + 1, open: title };
    });
  }

  function saysNoResults() {
    const says = (pattern) => pageLines().some(({ text, block }) =>
      text.length < 200 && pattern.test(text) && !block.closest(MARGIN));
    return says(wording.noResults) && !says(wording.someResults);
  }
  const isBusy = () => all("[aria-busy=true], [role=progressbar], progress").length > 0 ||
    pageLines().some(({ text }) => text.length < 60 && wording.busy.test(text));

  /** Tells for how many milliseconds what is read from the page has been the same, as far as anybody has looked. */
  function ageOf(read) {
    let last;
    let since;
    return () => {
      const now = read();
      if (now !== last || since === undefined) [last, since] = [now, performance.now()];
      return performance.now() - since;
    };
  }

  // What still loads after so many milliseconds without a change may load for ever, as filters do without results.
  const moment = () => (isBusy() ? 1500 : 300);

  /** Waits until what is read from the page has stayed the same for a moment. */
  async function settle(read) {
    const age = ageOf(read);
    await until(() => age() > moment(), 30, failures.results);
  }

  const listed = () => entries().map(({ title }) => title.href + title.textContent).join("\n");
  const ageOfList = ageOf(() => (entries().length ? listed() : saysNoResults()));
  const ageOfCount = ageOf(() => entries().length);

  /** Whether the list has come to rest. With a headline or a counter that never does, the number of rows tells. */
  function isSteady() {
    const [list, count] = [ageOfList(), ageOfCount()];
    return list > moment() || count > 5000;
  }

  /**
   * Whether the list has come. It can come row by row. That there is nothing is also said by sites that still look, so
   * they must have said it for ten seconds. The commands of a search ask in turn, but wait only once for each list.
   */
  function isListed() {
    const isAtRest = isSteady();
    if (entries().length) return isAtRest;
    const age = ageOfList();
    return saysNoResults() && age > (pageLines().some(({ text }) => wording.listing.test(text)) ? 20_000 : 10_000);
  }

  /** The entries; none if the site says steadily that there is nothing. */
  async function results() {
    if (!isAt(paths.results)) throw new Error(failures.results);
    // A judgement that is being read can stand in place of the list.
    if (!entries().length && !saysNoResults()) controlNamed(wording.backToResults)?.click();
    await until(isListed, 30, failures.results);
    return entries().slice(0, limits.results);
  }

  /**
   * Presses what makes the site list its results anew, and waits for them. The new list can be the old one: then the
   * end of a request, or new rows with the old texts, tell that it has come.
   */
  async function renew(press) {
    performance.setResourceTimingBufferSize(10_000);
    const start = performance.now();
    const before = listed();
    const [row] = entryRows();
    press();
    const hasAsked = () => performance.getEntriesByType("resource").some((each) =>
      each.startTime >= start && ["fetch", "xmlhttprequest"].includes(each.initiatorType));
    const isNew = () => listed() !== before || !row?.isConnected;
    await until(() => hasAsked() || isNew(), 30, failures.results);
    // The request can have been for something else, such as a count of clicks.
    await until(isNew, 5);
    await until(isSteady, 30, failures.results);
  }

  async function searchWithinResults({ terms }) {
    if (!(await results()).length) return {};
    const field = fields().find((each) => wording.within.test(`${nameOf(each)} ${groupOf(each)}`));
    const button = field && buttonFor(field, wording.sendWithin);
    if (!button) return remarks(["SCC does not offer a search within the results."]);
    fill(field, [terms].flat().join(" "));
    await renew(() => button.click());
    return {};
  }

  /** Stands below the results. Filters can have one of their own on either side. */
  function buttonBelow(pattern) {
    const last = entries().at(-1)?.row;
    return all(PRESSED).find((control) =>
      last?.compareDocumentPosition(control) === Node.DOCUMENT_POSITION_FOLLOWING && isEnabled(control) &&
      pattern.test(nameOf(control)) && !control.closest("aside"));
  }

  async function loadMoreResults({ maxResults = limits.results }) {
    const wanted = Math.min(maxResults, limits.results);
    for (let count = (await results()).length; count && count < wanted; count = entries().length) {
      const more = await until(() => buttonBelow(wording.more), 1);
      // The next results would take the place of the best.
      if (!more && !buttonBelow(wording.next)) break;
      more?.click();
      const grown = more && await until(() => entries().length > count, 30);
      if (!grown) return remarks([`SCC listed only the first ${count} results.`]);
    }
    return {};
  }

  // ---- Filters ----------------------------------------------------------------------------------------------------

  const BRANCHES = "li, ul, ol, details, fieldset, [role=treeitem], [role=group]";
  const HEADINGS = "h1, h2, h3, h4, h5, h6, [role=heading]";
  const COUNTED = /^(.*\p{L}.*?)\s*[([]?\s*(\d[\d,]*)\s*[)\]]?$/u;

  /** What stands in a line of the tree, without the sign that folds it. */
  const lineOf = (text) => tidy(text).replace(/^[-+−–▸▾▶▼›]\s+/u, "");

  /** What a branch of the tree says itself, without the branches below it. */
  function headOf(branch) {
    const title = branch.querySelector(":scope > summary, :scope > legend");
    if (title) return lineOf(title.textContent);
    if (branch.getAttribute("aria-label")) return tidy(branch.getAttribute("aria-label"));
    if (branch.matches("ul, ol")) {
      const before = branch.previousElementSibling;
      return !branch.parentElement.matches("li") && before?.matches(HEADINGS) ? lineOf(before.textContent) : "";
    }
    const copy = branch.cloneNode(true);
    copy.querySelectorAll(BRANCHES).forEach((below) => below.remove());
    return lineOf(copy.textContent);
  }

  /** The part of the page that names and counts what a box chooses, and no other box. */
  function rowOf(box, boxes) {
    const branch = box.closest(BRANCHES);
    const rivals = boxes.filter((other) =>
      !other.contains(box) && !box.contains(other) && other.closest(BRANCHES) === branch);
    for (let row = box; row && !rivals.some((other) => row.contains(other)); row = row.parentElement) {
      if (COUNTED.test(headOf(row))) return row;
      if (row === branch) return null;
    }
    return null;
  }

  /** The filters, also those in folded branches: the way to each from the root, its count, and what chooses it. */
  const facets = untilChanged(() => {
    const boxes = [...document.querySelectorAll(
      "input[type=checkbox], [role=checkbox], [role=treeitem], [role=menuitemcheckbox], button[aria-pressed]")]
      .filter((box) => !isInEntry(box));
    const found = new Map();
    for (const box of boxes) {
      const row = rowOf(box, boxes);
      if (!row) continue;
      const [, label, countText] = COUNTED.exec(headOf(row));
      const own = row.closest(BRANCHES);
      const path = [label];
      // The row can be the branch itself, or a label within it.
      let branch = own && headOf(own) === headOf(row) ? own : row;
      while ((branch = branch.parentElement?.closest(BRANCHES))) {
        const head = headOf(branch);
        const name = COUNTED.exec(head)?.[1] ?? head;
        if (name && name.length < 100 && !wording.filters.test(name)) path.unshift(name);
      }
      found.set(path.join("\n"), { path, countText, box });
    }
    return [...found.values()];
  });
  const ageOfFacets = ageOf(() => facets().map(({ path }) => path.join("\n")).join("\n\n"));

  /** The filters arrive after the page, perhaps one by one, and never when there are no results. */
  async function awaitFacets(seconds = 30, failure = failures.pageState) {
    if (!(await results()).length) return [];
    return until(() => ageOfFacets() > moment() && facets().length && facets(), seconds, failure);
  }

  const readFacets = async () =>
    ({ facets: (await awaitFacets()).map(({ path, countText }) => ({ path, countText })) });

  /** "High Court of Delhi" and "Delhi High Court" are one name. */
  const pathKey = (path) => path.map((name) =>
    name.toLowerCase().match(/[\p{L}\p{N}]+/gu)?.filter((word) => !["of", "the", "at"].includes(word)).sort().join(" "))
    .join("\n");

  /** The results keep the filters of the last time: those are turned off again, and never a person's own. */
  async function applyFacets({ facetPaths }) {
    const missing = [];
    if (!(await awaitFacets()).length) return {};
    const apply = () => controlNamed(wording.apply);
    const wanted = facetPaths.map(pathKey);
    const unwanted = memory.facetPaths.filter((path) => !wanted.includes(pathKey(path)));
    const turns = [...unwanted.map((path) => [path, false]), ...facetPaths.map((path) => [path, true])];
    memory.facetPaths = facetPaths;
    for (const [path, on] of turns) {
      const box = facets().find((facet) => pathKey(facet.path) === pathKey(path))?.box;
      if (!box && on) {
        missing.push(`SCC does not offer the filter ${path.join(" › ")}.`);
      } else if (box && isOn(box) !== on) {
        if (apply()) turn(box, on);
        else await renew(() => turn(box, on));
      }
    }
    const button = apply();
    if (button && missing.length < turns.length) await renew(() => button.click());
    return remarks(missing);
  }

  // ---- Order ------------------------------------------------------------------------------------------------------

  const speaksOfSorting = (choice) => {
    const list = choice.closest("select, fieldset, [role=group], [role=radiogroup], [role=listbox], [role=menu]");
    return wording.sort.test(list ? nameOf(list) : "") || wording.sort.test(groupOf(choice)) ||
      near(list ?? choice, wording.sort, 300);
  };

  /** Whatever names an order or a direction where the page speaks of sorting. */
  const sortChoices = untilChanged(() => {
    const names = [...Object.values(wording.orders), ...Object.values(wording.directions)];
    return [...document.querySelectorAll(`${CHOICES}, ${PRESSED}`)].filter((choice) => {
      const name = choiceName(choice);
      return names.some((each) => each.test(name)) && !COUNTED.test(name) && !isInEntry(choice) &&
        speaksOfSorting(choice);
    });
  });

  const OPPOSITES = {
    Asc: "Desc", Desc: "Asc", Oldest: "Latest", Latest: "Oldest", Smallest: "Largest", Largest: "Smallest",
  };

  async function applySort({ sortOrder }) {
    if (!(await results()).length) return {};
    const [, subject, direction] = /^(.*?)(Asc|Desc|Oldest|Latest|Smallest|Largest)?$/.exec(sortOrder);
    const press = (choice) => renew(() => (choice.matches(CHOICES) ? turn(choice) : choice.click()));
    const find = (...patterns) =>
      sortChoices().find((choice) => patterns.every((pattern) => pattern?.test(choiceName(choice))));
    const pick = async (choice) => {
      if (choice && !isOn(choice)) await press(choice);
      return Boolean(choice);
    };
    /** The direction can be a choice of its own, or a button that names the present one and turns it around. */
    const pickDirection = async () => {
      const wanted = () => find(wording.directions[direction]);
      const other = find(wording.directions[OPPOSITES[direction]]);
      if (wanted() && other) return pick(wanted());
      if (other) await press(other);
      return Boolean(wanted());
    };

    // The choices can be in a menu that is made when it opens.
    const order = wording.orders[subject];
    if (!find(order)) controlNamed(wording.sort)?.click();
    await until(() => find(order), 2);
    const exact = direction ? find(order, wording.directions[direction]) : find(order);
    const done = exact ? await pick(exact) : (await pick(find(order))) && (await pickDirection());
    return remarks(done ? [] : [`SCC does not offer the order ${sortOrder}.`]);
  }

  // ---- Documents --------------------------------------------------------------------------------------------------

  const FRAMEWORK = "nav, footer, [role=navigation], [role=contentinfo], [role=banner], body > header";

  /** Whether an element belongs to a document's text: folded parts and tabs do, what is hidden in a line does not. */
  function isText(element) {
    const style = element.ownerDocument === document ? getComputedStyle(element) : element.style;
    if (style?.textDecorationLine?.includes("line-through")) return false;
    const isHidden = element.hidden || style?.display === "none" || style?.visibility === "hidden";
    return !isHidden || (element.matches(BLOCKS) && !element.closest("p") && Boolean(openerOf(element)));
  }

  /** What a person presses to see a part of the page: what is tied to it, or stands just above it. */
  function openerOf({ id, ownerDocument, previousElementSibling: above }) {
    const name = CSS.escape(id);
    const buttons = "button, [role=button], [role=tab], [onclick]";
    return (id && ownerDocument.querySelector(`[aria-controls~="${name}"], [href="#${name}"]`)) ||
      (above?.matches(buttons) ? above : above?.querySelector(buttons));
  }

  /** The texts of a document, each as long as its block goes on. */
  function blocksOf(root) {
    const blocks = [];
    for (const { text, block, breaks } of linesOf(root, isText)) {
      const last = blocks.at(-1);
      // Some pages have no paragraphs, only line breaks.
      const begins = breaks > 1 || (breaks && !block.matches("p") && /^\d{1,4}[.)] ?[^\d ]/.test(text));
      if (last?.block === block && !begins) last.text += ` ${text}`;
      else if (!block.closest(FRAMEWORK)) blocks.push({ text, block });
    }
    return blocks;
  }

  const QUOTATIONS = "blockquote, q";

  /** The rank of a heading, from 1 for the highest; none for other texts. */
  function rankOf({ block }) {
    const heading = block.closest(`${HEADINGS}, legend, summary`);
    return heading && (Number(heading.getAttribute("aria-level") ?? heading.localName.slice(1)) || 6);
  }

  /** The section that a text begins, if it is the name of one. */
  function sectionNamed(each, current) {
    const line = each.text.replace(/[\s:.–—-]+$/, "");
    if (line.length > 60 || wording.parties.test(line) || each.block.closest(QUOTATIONS)) return "";
    const [section, name] = wording.sections.find(([, pattern]) => pattern.test(line)) ?? [""];
    if (!section || rankOf(each)) return section;
    // Among the lines at the top, "Judgment" tells the kind of document, unless a sentence follows.
    const isBeginning = current || section !== "judgment" || /\p{Ll}{2}[.:]$/u.test(each.next);
    return name.exec(line)[0] === line && isBeginning ? section : "";
  }

  /** Whether the court begins to speak here, although no heading says so. */
  const beginsJudgement = ({ text }, current) =>
    (!["judgment", "excerpt"].includes(current) && wording.delivered.test(text)) ||
    ((!current || current === "other") && wording.author.test(text));

  /** Opens and closes sections at a text. Whether it does no more than name one. */
  function enterSection(each, open, numbersGoOn) {
    const { block } = each;
    const left = open.findIndex(({ folder }) => folder && !folder.contains(block));
    if (left >= 0) open.length = left;

    const rank = rankOf(each);
    const current = open.at(-1)?.section;
    if (beginsJudgement(each, current)) {
      open.push({ section: "judgment" });
      return false;
    }
    const section = sectionNamed(each, current);
    if (section === "other" && current === "judgment" && numbersGoOn(rank)) return false;
    const ends = (known) => {
      // A judgement goes on after its own headings, and after the cases that it lists.
      if (known.section === "judgment" && ["", "other"].includes(section)) return false;
      return known.rank ? rank && rank <= known.rank : Boolean(section);
    };
    while (open.length && ends(open.at(-1))) open.pop();

    const tab = block.closest("[role=tabpanel]");
    if (tab && !open.some(({ folder }) => folder === tab)) {
      const name = tidy(openerOf(tab)?.textContent ?? "");
      const known = open.at(-1)?.section ?? "";
      open.push({ section: sectionNamed({ text: name, block: tab }, "tab") || known, folder: tab });
    }
    if (section) open.push({ section, rank, folder: block.closest("summary, legend")?.parentElement });
    return Boolean(section);
  }

  /** Tells of one text after another whether it begins in a quotation, which an earlier one can have opened. */
  function quotationReader() {
    let isOpen = false;
    return ({ text, block }) => {
      if (block.closest(QUOTATIONS)) return true;
      const isQuoted = isOpen || /^["“‘'«]/.test(text);
      const last = [...text.matchAll(/(“|(?<![^\s([—–:-])"(?=\S))|[”"]/g)].at(-1);
      if (last) isOpen = Boolean(last[1]);
      return isQuoted;
    };
  }

  /**
   * The number that a paragraph bears, the form in which it is written, and the text after it. `beside` is the number
   * that stood alone just before.
   */
  function numberOf({ text, block }, previous, beside) {
    if ([...citationsIn(text), ...datesIn(text)].some((fact) => text.startsWith(fact))) return null;
    const item = block.closest("ol > li");
    if (item && !item.contains(previous?.block) && /^1?$/.test(item.parentElement.type)) {
      const place = [...item.parentElement.children].filter((each) => each.matches("li")).indexOf(item);
      const form = item.parentElement.closest("li") ? "inner list" : "list";
      return { number: item.value || item.parentElement.start + place, form, rest: text };
    }
    const [, before = "", number, after = "", rest] =
      /^(para(?:graph)?\.? |¶ ?|[[(])?(\d{1,4})(?:([\]).:]+) ?(?!\d)| )(.+)$/i.exec(text) ?? [];
    if (number) return { number: Number(number), form: before + after, rest };
    return beside && beside.row === block.closest("tr") ? { number: beside.number, form: "beside", rest: text } : null;
  }

  /**
   * Of the numbers that paragraphs bear, those that run through the whole text. Others belong to lists, tables and
   * quoted judgements; and when two paragraphs bear the same one, nobody knows whose it is.
   */
  function runningNumbers(paragraphs) {
    const runs = new Map();
    for (const [place, { mark }] of paragraphs.entries()) {
      if (!mark) continue;
      if (!runs.has(mark.form)) runs.set(mark.form, { last: 0, place: -2, marks: [], others: [] });
      const run = runs.get(mark.form);
      const missing = mark.number - run.last - 1;
      // A paragraph whose own number is not to be seen takes its place all the same.
      if (missing < 0 || missing > (mark.form ? place - run.place - 1 : 0)) {
        run.others.push(mark.number);
        const isNext = mark.number === run.behind?.last + 1;
        run.behind = { first: isNext ? run.behind.first : mark.number, last: mark.number };
      } else {
        run.behind = null;
        run.start ??= place - missing;
        run.marks.push(mark);
        Object.assign(run, { last: mark.number, place });
      }
    }
    const [run] = [...runs.values()].sort((one, other) => other.marks.length - one.marks.length);
    if (!run) return new Set();
    // A short list can stand in a judgement without numbers.
    const { start, place, marks, others } = run;
    const isWhole = marks.length > 9 || (start < 5 && paragraphs.length - place < marks.length + 5);
    // A text can go on with the next paragraph, as where a page has lost its line breaks.
    const holdsNext = ({ number, rest }) => !marks.some((mark) => mark.number === number + 1) &&
      new RegExp(`\\s${number + 1}[.)] ?\\p{Lu}`, "u").test(rest);
    // Where the text ends with a count that goes on from an earlier place, a quotation or list stood in between.
    const { first, last } = run.behind ?? {};
    const isDoubtful = ({ number }) => first > 1 && last > first && number >= first;
    const isSure = (mark) => !others.includes(mark.number) && !holdsNext(mark) && !isDoubtful(mark);
    return new Set(isWhole ? marks.filter(isSure) : []);
  }

  /** Whether the numbers of these paragraphs go on in later ones, before the next heading of that rank. */
  function numbersGoOn(paragraphs, later, rank) {
    const last = paragraphs.findLast(({ mark }) => mark)?.mark;
    const end = later.findIndex((each) => rank && rankOf(each) && rankOf(each) <= rank);
    return Boolean(last) && later.slice(0, end < 0 ? undefined : end).map((each) => numberOf(each))
      .some((mark) => mark?.form === last.form && mark.number === last.number + 1);
  }

  /** Takes a document apart: what its top says, then its paragraphs, each with the section it belongs to. */
  function partsOf(blocks) {
    const top = [];
    const paragraphs = [];
    const open = [];  // The sections, the outermost first.
    let isQuoted = quotationReader();
    let beside = null;
    // An excerpt can stand above the citation.
    const isCited = ({ text }) => citationsIn(ownTexts([text], "")[0]).length > 0;
    const isAbove = (index) => !top.some(isCited) && blocks.slice(index + 1, index + 9).some(isCited);

    for (const [index, each] of blocks.entries()) {
      const { text, block } = each;
      const next = blocks[index + 1]?.text ?? "";
      if (enterSection({ ...each, next }, open, (rank) => numbersGoOn(paragraphs, blocks.slice(index + 1), rank))) {
        isQuoted = quotationReader();
      } else if (/^\d{1,4}[.)]?$/.test(text)) {
        beside = { number: parseInt(text, 10), row: block.closest("tr") };
      } else if (text.length > 200 || !wording.noise.test(text)) {
        const mark = isQuoted(each) || rankOf(each) ? null : numberOf(each, blocks[index - 1], beside);
        beside = null;
        const isLong = withoutCitations(text).length >= 250;
        if (!open.at(-1)?.section && (mark || (isLong && !isAbove(index)))) open.push({ section: "judgment" });
        const kind = open.at(-1)?.section;
        if (kind) paragraphs.push({ kind, text, block, mark });
        else if (!isLong) top.push(each);
      }
    }
    return { top, paragraphs };
  }

  /** Gives paragraphs their numbers. What bears one that is not its own keeps it in its text. */
  function numbered(paragraphs) {
    const running = runningNumbers(paragraphs.filter(({ kind }) => kind === "judgment"));
    return paragraphs.map(({ kind, text, block, mark }) => {
      // Excerpts repeat paragraphs with their numbers.
      const isOwn = running.has(mark) || (kind === "excerpt" && mark?.form);
      return { kind, block, number: isOwn ? String(mark.number) : "", text: isOwn ? mark.rest : text };
    });
  }

  function readDocument(root) {
    const { top, paragraphs } = partsOf(blocksOf(root));
    const read = numbered(paragraphs).filter(({ kind }) => kind !== "other");
    return { ...describe(joinParties(top), paragraphs), paragraphs: read };
  }

  /** Parties can stand on lines of their own, with "versus" between them. */
  function joinParties(lines) {
    const at = lines.findIndex(({ text }) => wording.versus.test(text));
    if (at < 1 || at + 1 === lines.length) return lines;
    const [first, second] = [lines[at - 1], lines[at + 1]].map(({ text }) => text.replace(wording.role, ""));
    return lines.toSpliced(at - 1, 3, { text: `${first} v. ${second}`, block: lines[at].block });
  }

  function describe(top, paragraphs) {
    const isName = (line) => withoutCitations(line.text).length < 250 &&
      wording.parties.test(rankOf(line) ? line.text : ownPart(line.text));
    const names = top.filter(isName).sort((one, other) => (rankOf(one) ?? 9) - (rankOf(other) ?? 9));
    const title = names[0] ?? top.find(rankOf);
    // What follows the title tells more than what stands above it, such as a menu.
    const at = top.indexOf(title);
    const facts = factsOf([...top.slice(at + 1), ...top.slice(0, Math.max(at, 0))], title?.text ?? "");
    return {
      ...facts,
      title: partiesIn(title?.text ?? ""),
      isJudgement: paragraphs.length > 0 && (facts.kind ? wording.judgement.test(facts.kind) : names.length > 0),
      isWhole: ![...top, ...paragraphs].some(({ text }) => text.length < 300 && wording.partOnly.test(text)),
    };
  }

  /** Where a judgement is being read beside the list of results, or in its place. */
  function readingPane() {
    const opener = all(PRESSED).find((control) =>
      !isInEntry(control) && [wording.fullScreen, wording.saveDocument].some((name) => name.test(nameOf(control))));
    let pane = opener ?? pageLines().find(({ text, block }) =>
      text.length < 250 && wording.parties.test(text) && !isInEntry(block))?.block;
    const list = [...entryRows(), ...facets().map(({ box }) => box), ...sortChoices()];
    while (pane && pane.parentElement !== document.body &&
           !list.some((part) => !pane.contains(part) && pane.parentElement.contains(part))) {
      pane = pane.parentElement;
    }
    return pane;
  }

  /** The document on screen, if this is a page that shows one. */
  function openDocument() {
    const root = isAt(paths.document) ? document.body : isAt(paths.results) ? readingPane() : null;
    const read = root && readDocument(root);
    if (!read?.title && !read?.citation) return null;
    const pressed = sameParties(memory.opened.title, read.title) ? memory.opened.doi : "";
    return { ...read, documentId: read.documentId || (isAt(paths.document) ? idsIn([location.href])[0] : pressed) };
  }

  // ---- Which judgement it is --------------------------------------------------------------------------------------

  const keysOf = (text) => {
    const citations = citationsIn(text);
    return (citations.length ? citations : [text]).map(citationKey).filter(Boolean);
  };

  /** What was asked for, from a message. */
  const expectation = ({ doi, documentId, expectedCitation, expectedDate, expectedKey }) => ({
    documentId: documentId ?? doi ?? "",
    citation: expectedCitation ?? "",
    date: expectedDate ?? "",
    key: expectedKey ?? "",
  });

  const ownKeys = ({ citation, citations }) => [...keysOf(citation), ...citations.map(citationKey)];

  /**
   * Whether a document has such a citation. Records of earlier years cut some, as to "(1999) 9 SCC 301" without the
   * "(1)" that tells two orders apart: they count for the very document that they name.
   */
  function isOwn(read, key, documentId) {
    const bare = (text) => text.replace(/ /g, "");
    const isNamed = Boolean(key) && documentId && documentId === read.documentId;
    return ownKeys(read).some((own) => own === key || (isNamed && bare(own).includes(bare(key))));
  }

  const isSameDay = (one, other) => datesIn(one).length > 0 && datesIn(other).length > 0 && dayOf(one) === dayOf(other);
  /** A judgement can name more days than that of its decision. */
  const dayIn = (read, date) => [read.date, ...read.dates].find((each) => isSameDay(each, date));

  /** Whether the opened document itself says that it is the expected one. */
  function agrees(read, { documentId, citation, date }) {
    const sameDay = !datesIn(date).length || !read.dates.length || Boolean(dayIn(read, date));
    if (!citation) return Boolean(documentId) && documentId === read.documentId && sameDay;
    return sameDay && keysOf(citation).some((key) => isOwn(read, key, documentId));
  }

  const identityOf = (read, expected) => ({
    version: 1,
    verified: agrees(read, expected),
    documentId: expected.documentId || read.documentId,
    citation: expected.citation || read.citation,
    // Whichever search or document id has led here, the judgement itself names its citation.
    key: expected.key && isOwn(read, expected.key, expected.documentId) ? expected.key
      : keysOf(read.citation || expected.citation)[0] ?? "",
    date: dayIn(read, expected.date) ?? (read.date || expected.date),
  });

  const judgmentOf = (read, documentId) =>
    read.isJudgement ? { judgment: { kind: "scc_judgment", documentId, truncated: !read.isWhole } } : {};

  // ---- Opening and reading one judgement --------------------------------------------------------------------------

  async function openStoredSource(source) {
    const expected = expectation(source);
    const list = await readResults();
    const keys = keysOf(expected.citation);
    const entry = list.find(({ doi }) => doi === expected.documentId) ??
      list.find(({ citations }) => citations.map(citationKey).some((key) => keys.includes(key)));
    if (!entry) return {};

    const before = openDocument()?.title;
    memory.opened = { doi: entry.doi, title: entry.title };
    entry.open.click();
    const isThere = (read) => read?.paragraphs.length && (read.title !== before || agrees(read, expected));
    await until(() => isThere(openDocument()), 30, failures.pageState);
    await settle(() => openDocument()?.paragraphs.length);
    const read = openDocument();
    const identity = identityOf(read, expected);
    return { identity, ...(source.includeJudgment ? judgmentOf(read, identity.documentId) : {}) };
  }

  /** A judgement in a window of its own can still be on its way, and its text can come after its title. */
  async function awaitDocument() {
    const length = () => openDocument()?.paragraphs.length;
    if (isAt(paths.document) && !length() && await until(length, 10)) await settle(length);
    return openDocument();
  }

  async function readCitationResult(source) {
    const read = await awaitDocument();
    // A PDF that is being saved gets its name from here or from the print view.
    const named = ({ citation }) => ({ citation: citationsIn(citation)[0] ?? citation });
    if (!read?.isJudgement) return { found: false, ...(isAt(paths.print) ? named(readDocument(document.body)) : {}) };
    const sourceIdentity = identityOf(read, expectation(source));
    const own = read.paragraphs.filter(({ kind }) => kind === "judgment");
    const texts = own.map(({ number, text }) => (number ? `${number}. ${text}` : text));
    const text = texts.slice(0, limits.paragraphs).join("\n\n");
    return {
      found: true,
      sourceIdentity,
      ...judgmentOf(read, sourceIdentity.documentId),
      ...named(read),
      partyName: read.title,
      court: read.court,
      caseNumber: read.caseNumber,
      date: read.date,
      summary: read.paragraphs.filter(({ kind }) => kind === "headnote").map((each) => each.text).join("\n\n")
        .slice(0, limits.text),
      text: text.slice(0, limits.text),
      truncated: !read.isWhole || texts.length > limits.paragraphs || text.length > limits.text,
    };
  }

  /** Takes a citation apart as far as it is understood. */
  function parseCitation({ citation }) {
    const [written = tidy(citation)] = citationsIn(tidy(citation));
    const [year = ""] = /\b(1[89]|20)\d\d\b/.exec(written) ?? [];
    const [page = ""] = /\d+(?=( ?\(\d+\))?$)/.exec(written) ?? [];
    return { citation: written, year, page };
  }

  async function findByCitation({ request: { citation, parsed } }) {
    const find = () => isAt(paths.findByCitation) && !passwordField() &&
      fields().find((field) => wording.citation.test(`${nameOf(field)} ${groupOf(field)}`));
    const field = await until(find, 5, failures.citationPage);
    fill(field, parsed?.citation || citation);
    const button = buttonFor(field, wording.search);
    if (!button) throw new Error(failures.citationButton);
    button.click();
  }

  // ---- Reading the results ----------------------------------------------------------------------------------------

  /** Reads a document of the list without leaving it. Nothing when it can't be read. */
  async function fetchDocument(link) {
    if (!link) return null;
    // Unlike `fetch`, this knows in which encoding a page is written.
    const request = new XMLHttpRequest();
    request.open("GET", link);
    request.responseType = "document";
    request.timeout = 30_000;
    await new Promise((done) => {
      request.onloadend = done;
      request.send();
    });
    const fetched = request.response;
    const isFine = request.status === 200 && new URL(request.responseURL).origin === location.origin;
    if (!isFine || !fetched?.body) return null;
    if (fetched.querySelector("input[type=password]")) throw new Error("SCC asks for a new sign-in.");
    const read = readDocument(fetched.body);
    return read.title && read.paragraphs.length ? read : null;
  }

  /** The words to look for in a document. */
  function wordsSought({ query = "", searchMode, positiveTerms }) {
    if (positiveTerms?.length) return positiveTerms.map((term) => term.toLowerCase());
    const operators = searchMode === "boolean" ? /\b(and|or|near(\/\d+)?)\b|\bnot \S+/g : /$^/;
    const text = query.toLowerCase().replace(operators, " ");
    if (searchMode === "phrase") return [tidy(text.replace(/"/g, ""))];
    return [...text.matchAll(/"([^"]+)"|([\p{L}\p{M}\p{N}]{3,})/gu)].map(([, phrase, word]) => phrase ?? word);
  }

  function matchingParagraphs(read, options) {
    const { paragraphMode = "matches", maxParagraphsPerDocument = usual.matches } = options;
    if (paragraphMode === "none") return [];
    const words = wordsSought(options);
    const found = read.paragraphs.map(({ text, kind, number, block }, index) => {
      const isMarked = Boolean(block.querySelector(kind === "excerpt" ? "mark, b, strong, em, span" : "mark"));
      const lower = text.toLowerCase();
      const weight = words.filter((word) => lower.includes(word)).length + (isMarked ? 0.5 : 0);
      const matchSource = isMarked ? "sccHighlight" : "text";
      return { weight, match: { text, kind, number, ordinal: index + 1, matchSource, missing: false } };
    });
    return found
      .filter(({ weight, match: { text } }) => weight && text.length >= limits.shortest && text.length <= limits.text)
      .sort((one, other) => other.weight - one.weight).slice(0, maxParagraphsPerDocument)
      .map(({ match }) => match).sort((one, other) => one.ordinal - other.ordinal);
  }

  /** Lists can name a case by another one's citation, or give the day on which it was heard: the judgement knows. */
  function correctedBy(read, entry) {
    const isListed = sameParties(entry.title, read.title) || Boolean(dayIn(read, entry.date));
    const isNamed = keysOf(entry.citation).some((key) => ownKeys(read).includes(key));
    return {
      citation: isNamed || !isListed || !read.citation ? entry.citation : read.citation,
      date: !isListed || !read.date || isSameDay(entry.date, read.date) ? entry.date : read.date,
      court: entry.court || read.court,
    };
  }

  function matchOf(entry, read, options) {
    const { doi, link, rank } = entry;
    const blocks = read.paragraphs.filter(({ kind }) => kind === "headnote").map(({ text }) => ({ text }));
    const title = read.title || entry.title;
    const { citation, date, court } = correctedBy(read, entry);
    return {
      citation,
      title,
      type: entry.kind || read.kind,
      link,
      headnotes: {
        kind: "scc_headnotes",
        documentId: doi,
        blocks: blocks.slice(0, limits.headnotes),
        truncated: blocks.length > limits.headnotes,
      },
      metadata: {
        doi, rank, partyName: title, title, court, date,
        identity: identityOf(read, { documentId: doi, citation, date }),
      },
      matchingParagraphs: matchingParagraphs(read, options),
    };
  }

  /**
   * Lists all results and reads the first documents. One judgement under two document ids counts once, which only the
   * documents tell: a row can quote the citation of another.
   */
  async function extractResults(options) {
    const tell = (stage, totalSources, currentSource, completedSources) => {
      memory.progress = { stage, totalSources, currentSource, completedSources };
    };
    tell("reading", 0, 0, 0);
    const list = await readResults();
    const matches = [];
    const warnings = [];
    let count = Math.min(options.topDocuments ?? usual.documents, list.length);
    for (let index = 0; index < count; ++index) {
      const entry = list[index];
      tell("reading", count, index + 1, index);
      const read = await fetchDocument(entry.link);
      tell("checking", count, index + 1, index);
      if (!read) {
        warnings.push(`SCC did not show "${entry.title}".`);
        continue;
      }
      const match = matchOf(entry, read, options);
      const { key } = match.metadata.identity;
      const verified = match.metadata.identity.verified && Boolean(match.citation);
      const known = matches.find(({ metadata }) => verified && metadata.identity.key === key);
      const isListed = sameParties(entry.title, match.title);
      if (known && sameParties(known.title, match.title)) count = Math.min(count + 1, list.length);
      else if (known) warnings.push(`"${match.title}" has the citation of "${known.title}" and was left out.`);
      else if (verified || isListed) matches.push(match);
      if (!verified) warnings.push(`SCC did not confirm the citation of "${entry.title}".`);
    }
    tell("checking", count, count, count);
    return {
      identity_version: 1,
      items: list.map(({ doi }) => ({ doi })),
      resultConsolidation: { matches },
      ...remarks(warnings),
    };
  }

  /** A site that lists judgements but shows none, as beyond a daily limit, has not said that there is nothing. */
  async function extractVerifiedResults(options) {
    const found = await extractResults(options);
    const hasTried = found.items.length > 0 && options.topDocuments !== 0;
    const isVerified = ({ metadata }) => metadata.identity.verified;
    if (hasTried && !found.resultConsolidation.matches.some(isVerified)) {
      throw new Error("SCC showed none of the judgements that it lists.");
    }
    return found;
  }

  // ---- The PDF of a judgement -------------------------------------------------------------------------------------

  async function triggerPdf(source) {
    const expected = expectation(source);
    const isExpected = Boolean(expected.documentId || expected.citation);
    const read = await awaitDocument();
    const verified = Boolean(read && isExpected && agrees(read, expected));
    if (isExpected && !verified) return { openingViewer: false, verified, clicked: false };

    const save = () => controlNamed(wording.saveDocument);
    const fullScreen = save() ? null : controlNamed(wording.fullScreen);
    // Full screen can be a window of its own or this one.
    if (fullScreen) await leave(() => fullScreen.click(), save, 1);
    const button = save();
    button?.click();
    return { openingViewer: Boolean(fullScreen && !button), verified, clicked: Boolean(button) };
  }

  /** The number of pages, which stands with the word "TruePrint" or else somewhere on the page. */
  function pagesTold() {
    const lines = pageLines().map(({ text }) => text);
    const pagesIn = (text) => {
      const [, pages = ""] = wording.pages.map((pattern) => pattern.exec(text)).find(Boolean) ?? [];
      return Number(pages.replace(/,/g, ""));
    };
    const at = lines.findIndex((text) => wording.truePrint.test(text));
    return [...lines.slice(Math.max(at, 0), at + 4), ...lines].map(pagesIn).find((pages) => pages > 0);
  }

  /** The choice of print or page range with the buttons that belong to it. */
  function printForm() {
    const isRange = (choice) => wording.pageRange.test(`${choiceName(choice)} ${groupOf(choice)}`);
    const choice = choicesNamed(wording.truePrint)[0] ?? [...document.querySelectorAll(CHOICES)].find(isRange);
    const savesIn = (part) => all(PRESSED, part).filter((control) => wording.save.test(nameOf(control)));
    const form = around(choice, (part) => savesIn(part).length);
    return { form, saves: choice ? savesIn(form) : ownOnes(savesIn(form)) };
  }

  const failuresToSave = () => pageLines().map(({ text }) => text).filter((text) => wording.notSaved.test(text));

  /** How far the work of this page is. Once "Save" was pressed, the site can say that there will be no PDF. */
  function progress() {
    const isNew = (text) => !memory.saidBefore.includes(text);
    return isAt(paths.print) ? { failed: Boolean(memory.saidBefore) && failuresToSave().some(isNew) } : memory.progress;
  }

  /** Asks the print view for the whole judgement as it was printed, and answers before its PDF comes. */
  async function confirmTruePrint(source) {
    const save = () => isAt(paths.print) && printForm().saves.find(isEnabled);
    const choices = () => choicesNamed(wording.truePrint);
    await until(() => save() || choices().length, 20, failures.pageState);

    const named = pageLines().flatMap(({ text }) => citationsIn(text)).map(citationKey);
    const keys = keysOf(expectation(source).citation);
    const isNamed = (key) => named.some((each) => `${each} `.startsWith(`${key} `));
    if (named.length && keys.length && !keys.some(isNamed)) return { confirmed: false };

    const [whole] = [printForm().form, document].flatMap((part) => ownOnes(choicesNamed(wording.allPages, part)));
    if (whole) turn(whole);
    choices().forEach((choice) => turn(choice));
    const agreeFirst = choices().length ? null : controlNamed(wording.truePrint);
    if (agreeFirst !== save()) agreeFirst?.click();
    const isChosen = choices().some(isOn) || Boolean(agreeFirst);
    const pages = await until(pagesTold, isChosen ? 2 : 0);
    const button = await until(save, 5, failures.pageState);
    memory.saidBefore = failuresToSave();
    button.click();
    // Else the question comes once "Save" was pressed.
    const answer = () => ownOnes(all(PRESSED)).filter(isEnabled).find((control) =>
      control !== button && wording.confirm.test(nameOf(control)) && near(control, wording.truePrint, 600));
    const agree = isChosen ? null : await until(answer, 3);
    const told = pages ?? pagesTold();
    agree?.click();
    return { confirmed: isChosen || Boolean(agree), ...(told ? { pages: told } : {}) };
  }

  // ---- The commands -----------------------------------------------------------------------------------------------

  const commands = {
    SCC_GET_AUTH_STATE: steadySignInState,
    SCC_LOGIN: login,
    SCC_CLOSE_PREVIOUS_SESSION: closePreviousSession,
    SCC_RUN_KEYWORD_SEARCH: runKeywordSearch,
    // Results can be read without filters; whoever needs one waits longer.
    SCC_WAIT_FOR_FACET_TREE: async () => { await awaitFacets(5, null); },
    SCC_READ_SEARCH_OVERVIEW: async () => ({ noResults: !(await results()).length }),
    SCC_SEARCH_WITHIN_RESULTS: searchWithinResults,
    SCC_READ_FACETS: readFacets,
    SCC_APPLY_FACETS: applyFacets,
    SCC_APPLY_SORT: applySort,
    SCC_LOAD_MORE_RESULTS: loadMoreResults,
    SCC_EXTRACT_RESULTS: extractVerifiedResults,
    SCC_READ_EXECUTION_PROGRESS: progress,
    SCC_OPEN_STORED_SOURCE: openStoredSource,
    SCC_PARSE_CITATION: parseCitation,
    SCC_FIND_BY_CITATION: findByCitation,
    SCC_READ_CITATION_RESULT: readCitationResult,
    SCC_TRIGGER_PDF: triggerPdf,
    SCC_CONFIRM_TRUEPRINT: confirmTruePrint,
  };

  window.__velmorSCC = async ({ type, ...fields }) => {
    if (!Object.hasOwn(commands, type)) throw new Error(`This script does not know the command ${type}.`);
    return (await commands[type](fields)) ?? {};
  };
  window.__velmorSCC.memory = memory;
})();
