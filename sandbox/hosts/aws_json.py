"""The frame of the identity provider's calls: one address, the operation in a header, errors by type."""

from people import Refusal
from web import Missing, json_reply

KIND = "application/x-amz-json-1.1"


def answer(operations, request):
    """Runs the operation that the request names; it takes the request's JSON and gives the reply's."""
    try:
        operation = operations.get(request.operation)
        if operation is None or request.headers.get("Content-Type") != KIND:
            raise Refusal("UnknownOperationException", "Unknown operation")
        return json_reply(operation(request.json), kind=KIND)
    except Missing as field:
        return refuse("InvalidParameterException", f"Missing required parameter {field}")
    except Refusal as refusal:
        return refuse(refusal.kind, refusal.message)


def refuse(kind, message):
    reply = json_reply({"__type": kind, "message": message}, 400, KIND)
    reply.headers["x-amzn-ErrorType"] = kind
    return reply
