"""The hosts that give out the service's files to whoever has a link that still holds."""

from web import reply


def content_host(documents, visitors):
    """Assets of manifests, and artifacts for those whom the document viewer knows."""
    def asset(request):
        return file(documents.linked(request.query["Signature"]))

    def artifact(request):
        return asset(request) if visitors.read(request.cookie("viewer")) else file(None)

    return {"GET /assets/*": asset, "GET /viewer/*": artifact}


def object_store(documents):
    """Files under presigned links."""
    return {"GET /cases/*": lambda request: file(documents.linked(request.query["X-Amz-Signature"]), **{
        "Content-Disposition": request.query["response-content-disposition"]})}


def file(found, **headers):
    if found is None:
        refusal = b'<?xml version="1.0" encoding="UTF-8"?><Error><Code>AccessDenied</Code></Error>'
        return reply(refusal, "application/xml", 403)
    mime_type, data = found
    return reply(data, mime_type, **headers)
