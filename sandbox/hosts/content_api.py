"""The service's content API: manifests for the program, and what its document viewer reads."""

import urllib.parse

from documents import CASE, LINK_LIFETIME, TEXTS
from hosts.account_api import fault
from tickets import Tickets
from web import generated, json_reply

PAGE_LENGTH = 2  # Assets of a manifest that come at once.


class ContentApi:
    """Whoever has asked the viewer gets a cookie, without which the content host gives none of its artifacts."""

    def __init__(self, settings, documents, tokens):
        self._settings = settings
        self._documents = documents
        self._tokens = tokens
        self.visitors = Tickets(lifetime=3600)

    def routes(self):
        return {
            "GET /mobile/content/sample": lambda request: generated(int(request.query["bytes"])),
            "POST /mobile/v1/content-manifests": self._for_user(self._manifest),
            "GET /documents/all/metadata": self._for_user(self._list),
            "GET /documents/*": self._for_user(self._view),
        }

    def _for_user(self, handler):
        def answer(request):
            claims = self._tokens.read(request.bearer, "id")
            return handler(request, claims["sub"]) if claims else fault(401, "unauthorized")
        return answer

    def _resource(self, name):
        return {"kind": "caseDocument", "id": name, "caseId": CASE, "title": TEXTS[name][0],
                "revision": str(self._documents.revision(name)), "processingStatus": "ready",
                "requiredArtifactCounts": {"page": len(TEXTS[name][1]), "original": 1}}

    def _manifest(self, request, user):
        name = request.json["resource"]["id"]
        if name not in TEXTS:
            return fault(404, "not_found")
        kinds = [*range(1, len(TEXTS[name][1]) + 1), "pdf"]
        start = int(request.json.get("cursor", 0))
        end = start + PAGE_LENGTH
        more = {"nextCursor": str(end)} if end < len(kinds) else {}
        return json_reply({"version": 1, "ownerId": user, "resource": self._resource(name),
                           "assets": [self._asset(name, kind) for kind in kinds[start:end]], **more})

    def _asset(self, name, kind):
        file = (name, self._documents.revision(name), kind)
        signature = self._documents.link(*file)
        mime_type, data = self._documents.linked(signature)
        about = {"role": "original", "filename": f"{TEXTS[name][0]}.pdf"} if kind == "pdf" else \
            {"role": "page", "pageNumber": kind}
        return {"id": f"{name}-{kind}", **about, "mimeType": mime_type, "sizeBytes": len(data),
                "url": f"https://{self._settings.content_host}/assets/{name}/{kind}?Signature={signature}"}

    def _list(self, _, user):
        return self._welcome(user, {"documents": [self._resource(name) for name in TEXTS]})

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
