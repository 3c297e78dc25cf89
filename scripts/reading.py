"""Has parts of the page script for the research site read saved pages, in a browser as the program has."""

import glob
import http.server
import json
import pathlib
import subprocess
import sys

ADAPTER = pathlib.Path(__file__).parents[1] / "web" / "native-automation" / "scc-adapter"
TOOLS = """
const post = (answer) => fetch("/", { method: "POST", body: JSON.stringify(answer) });
addEventListener("error", ({ message }) => post({ failure: message }));
addEventListener("unhandledrejection", ({ reason }) => post({ failure: String(reason) }));
const tell = (answer) => post({ answer });
const get = (name) => new Promise((done) => {
  const request = new XMLHttpRequest();
  request.open("GET", `/${name}`);
  request.responseType = "document";
  request.onloadend = () => done(request.response.body);
  request.send();
});
"""


def answer_of(reader, pages):
    """What a module beside those of the page script tells with `tell(answer)`; `get(name)` gives it one of the pages."""
    script = subprocess.run(["esbuild", "--bundle", "--format=esm", "--charset=utf8"], cwd=ADAPTER, check=True,
                            input=(TOOLS + reader).encode(), stdout=subprocess.PIPE).stdout
    start = b'<meta charset="utf-8"><script type="module">' + script + b"</script>"
    answers = []

    class Site(http.server.BaseHTTPRequestHandler):
        def do_GET(self):
            page = pages.get(self.path[1:])
            self.send_response(200 if page or self.path == "/" else 404)
            self.send_header("Content-Type", "text/html")
            self.end_headers()
            self.wfile.write(page.read_bytes() if page else start)

        def do_POST(self):
            answers.append(json.loads(self.rfile.read(int(self.headers["Content-Length"]))))

        def log_message(self, *_):
            pass

    server = http.server.HTTPServer(("127.0.0.1", 0), Site)
    server.timeout = 1
    browser = subprocess.Popen([*glob.glob("/usr/lib/*/webkitgtk-6.0/MiniBrowser"), "--private",
                                f"http://127.0.0.1:{server.server_port}/"])
    while not answers and browser.poll() is None:
        server.handle_request()
    browser.terminate()
    if not answers or "failure" in answers[0]:
        sys.exit(f"The page script breaks: {answers[0]['failure']}" if answers else "The browser was closed.")
    return answers[0]["answer"]
