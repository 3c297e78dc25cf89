"""The service's content API: manifests for the program, and what its document viewer reads."""

import urllib.parse

from cases import CASE, CASES, case_index, catalog, kinds, resource
from documents import LINK_LIFETIME, MATTER, ORDERS, TEXTS
from hosts.account_api import fault
from tickets import Tickets
from web import generated, json_reply

PAGE_LENGTH = 2  # Assets of a manifest that come at once.
CATALOG_PAGE_LENGTH = 300


class ContentApi:
    """Whoever has asked the viewer gets a cookie, without which the content host gives none of its artifacts."""

    def __init__(self, settings, documents, cases, tokens):
        self._settings = settings
        self._documents = documents
        self._cases = cases
        self._tokens = tokens
        self.visitors = Tickets(lifetime=3600)

    def routes(self):
        return {
            "GET /mobile/content/sample": lambda request: generated(int(request.query["bytes"])),
            "POST /mobile/v1/content-manifests": self._for_user(self._manifest),
            "POST /mobile/v1/offline-catalog": self._for_user(self._catalog),
            "GET /documents/all/metadata": self._for_user(self._list),
            "GET /documents/*": self._for_user(self._view),
        }

    def _for_user(self, handler):
        def answer(request):
            claims = self._tokens.read(request.bearer, "id")
            return handler(request, claims["sub"]) if claims else fault(401, "unauthorized")
        return answer

    def _catalog(self, request, _):
        scope, case = request.json["scope"], request.json.get("caseId")
        if scope == "case" and case not in CASES:
            return fault(404, "not_found")
        found, excluded = catalog(CASES[case][1], case) if scope == "case" else catalog(self._cases.followed())
        page, more = part(request, found, CATALOG_PAGE_LENGTH)
        return json_reply({"version": 1, "resources": page, "excluded": [] if more else excluded, **more})

    def _manifest(self, request, user):
        asked, coverage = request.json["resource"], request.json.get("orderCoverage")
        name = asked["id"]
        if name not in TEXTS and name != MATTER:
            return fault(404, "not_found")
        files = kinds(name, coverage)
        page, more = part(request, files, PAGE_LENGTH)
        return json_reply({"version": 1, "ownerId": user, "resource": self._resource(asked, files, coverage),
                           "assets": [self._asset(name, kind) for kind in page], **more})

    def _resource(self, asked, files, coverage):
        """As it is now, in the case in which it was asked for."""
        name = asked["id"]
        roles = [role(kind) for kind in files]
        orders = {"orderCoverage": coverage or "all", "omittedOrderCount": len(ORDERS) - len(files)} \
            if name == MATTER else {}
        return {**{key: asked[key] for key in ("kind", "id", "workspaceId", "caseId") if key in asked},
                "title": resource(name)["title"], "revision": str(self._documents.revision(name)),
                "processingStatus": "ready", "requiredArtifactCounts": {each: roles.count(each) for each in roles},
                **orders}

    def _asset(self, name, kind):
        file = (name, self._documents.revision(name), kind)
        signature = self._documents.link(*file)
        mime_type, data = self._documents.linked(signature)
        title = f"Order {kind.removeprefix('order-')}" if name == MATTER else TEXTS[name][0]
        about = {"filename": f"{title}.pdf"} if mime_type == "application/pdf" else {"pageNumber": kind}
        return {"id": f"{name}-{kind}", "role": role(kind), **about, "mimeType": mime_type, "sizeBytes": len(data),
                "url": f"https://{self._settings.content_host}/assets/{name}/{kind}?Signature={signature}"}

    def _list(self, _, user):
        documents = catalog([name for name in CASES[CASE][1] if name != MATTER], CASE)[0]
        return self._welcome(user, {"documents": documents, "cases": [case_index(case) for case in CASES]})

    def _view(self, request, user):
        """Links to one document: for the viewer, and for saving it as PDF or DOCX."""
        name, _, leaf = request.path.removeprefix("/documents/").partition("/")
        if name not in TEXTS or leaf not in ("view", "metadata"):
            return fault(404, "not_found")
        return self._welcome(user, {
            "document": f"https://{self._settings.content_host}/viewer/{name}.pdf?Signature={self._link(name, 'pdf')}",
            "stored": self._presigned(self._settings.document_store, f"/cases/{CASE}/documents/{name}.pdf", name, "pdf"),
            "rendered": {kind: self._presigned(
                self._settings.render_store,
                f"/cases/{CASE}/documents/{name}/renders/{'0' * 64}/{'1' * 64}/output.{kind}", name, kind)
                for kind in ("pdf", "docx")},
        })

    def _welcome(self, user, answer):
        reply = json_reply(answer)
        domain = self._settings.api_host.partition(".")[2]
        reply.headers["Set-Cookie"] = f"viewer={self.visitors.issue(user)}; Domain={domain}; Path=/; Secure; HttpOnly"
        return reply

    def _link(self, name, kind):
        return self._documents.link(name, self._documents.revision(name), kind)

    def _presigned(self, host, path, name, kind):
        signature = self._link(name, kind)
        return f"https://{host}{path}?" + urllib.parse.urlencode({
            "X-Amz-Algorithm": "AWS4-HMAC-SHA256",
            "X-Amz-Credential": "SANDBOX/20260101/us-east-1/s3/aws4_request",
            "X-Amz-Expires": LINK_LIFETIME,
            "X-Amz-SignedHeaders": "host",
            "X-Amz-Signature": signature,
            "response-content-disposition": f'attachment; filename="{name}.{kind}"',
            "response-content-type": self._documents.linked(signature)[0],
        })


def role(kind):
    """What a file is for its document."""
    return {"pdf": "original"}.get(kind, "page" if isinstance(kind, int) else "order")


def part(request, entries, length):
    """Those that come at once, and where the next ones begin."""
    start = int(request.json.get("cursor", 0))
    end = start + length
    return entries[start:end], {"nextCursor": str(end)} if end < len(entries) else {}
