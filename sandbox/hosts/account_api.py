"""The service's account API: profile, credits, preferences, consent and the end of an account."""

import datetime
import uuid

from people import Refusal
from sign_ins import masked
from tickets import Tickets
from web import Reply, json_reply

PREFERENCES = {"digestEmail": True, "digestActivity": True, "digestWebPush": False, "agentWebPush": False}
CONSENT = {"version": "2026-12-16.1", "providers": ["Example Models"]}
LIMITS = {"monthlyCreditsGrant": 500, "monthlyUploadLimit": 200, "fileUploadLimitMb": 25, "totalStorageLimitGb": 10,
          "batchUploadLimit": 20}
FIRM = "Lovelace & Hopper"


class AccountApi:
    """Handlers get the request and the user whose ID token came with it; what that user changes is kept there."""

    def __init__(self, people, tokens):
        self._people = people
        self._tokens = tokens
        self._closures = Tickets(lifetime=900)

    def routes(self):
        for_users = {
            "GET /profile": self._profile,
            "PUT /profile": self._rename,
            "GET /profile?action=ai-consent": self._consent,
            "POST /profile?action=ai-consent": self._decide,
            "POST /profile?action=send-otp": self._send_phone_code,
            "POST /profile?action=verify-otp": self._verify_phone,
            "GET /credits/balance": self._balance,
            "GET /credits/subscription": self._subscription,
            "GET /notifications/preferences": self._preferences,
            "PATCH /notifications/preferences": self._prefer,
            "GET /profile?action=account-deletion-options": self._deletion_options,
            "POST /profile?action=request-account-deletion": self._request_deletion,
            "POST /profile?action=confirm-account-deletion": self._confirm_deletion,
            "POST /profile?action=register-erasure-check": self._register_proof,
            "DELETE /mobile/v1/installations/*": lambda *_: Reply(204),
        }
        return {
            **{route: self._for_user(handler) for route, handler in for_users.items()},
            "POST /profile/erasure-status": lambda request: json_reply(
                {"erased": self._people.is_erased(request.json["proof"])}),
        }

    def _for_user(self, handler):
        def answer(request):
            claims = self._tokens.read(request.bearer, "id")
            if claims and self._people.is_erased(claims["sub"]):
                return fault(403, "account_deleted")
            user = claims and self._people.find(claims["sub"])
            return handler(request, user) if user else fault(401, "unauthorized")
        return answer

    def _profile(self, _, user):
        given, _, family = user["attributes"].get("name", "").partition(" ")
        organization = {"organization": {"name": FIRM, "role": user["firm"]}} if user.get("firm") else {}
        return json_reply({
            "email": user["attributes"]["email"], "given_name": given, "family_name": family,
            "phone": user.get("phone"), "phone_verified": "phone" in user, "currentPlanKey": "professional",
            "userLimit": LIMITS, **organization,
            "consumptionDetails": {"storageUsedBytes": 1_288_490_189, "storageLimitBytes": 10_737_418_240,
                                   "monthlyUploadCount": 12, "monthlyUploadLimit": 200},
        })

    def _rename(self, request, user):
        family = user["attributes"].get("name", "").partition(" ")[2]
        user["attributes"]["name"] = f"{request.json['given_name']} {family}".strip()
        return json_reply({})

    def _consent(self, _, user):
        return json_reply({**CONSENT, "allowed": user.get("consent")})

    def _decide(self, request, user):
        if request.json["version"] != CONSENT["version"]:
            return fault(409, "consent_version_changed")
        user["consent"] = request.json["allowed"]
        return self._consent(request, user)

    def _send_phone_code(self, request, user):
        user["new phone"] = request.json["phone"]
        self._people.send_code(user, "verify phone", user["new phone"])
        return json_reply({})

    def _verify_phone(self, request, user):
        try:
            self._people.use_code(user, "verify phone", request.json["otp"])
        except Refusal:
            return fault(400, "invalid_code")
        user["phone"] = user.pop("new phone")
        return json_reply({})

    def _balance(self, _, user):
        lot = {"credits": 120, "expiresAt": in_days(12), "scope": "personal"}
        return json_reply({"totalAvailable": 420, "reservedCredits": 0, "subscriptionCreditsExpiring": [lot]})

    def _subscription(self, _, user):
        plan = {"planKey": "professional", "interval": "month", "priceAmountMinor": 49900, "priceCurrency": "INR"}
        return json_reply({"planKey": "professional", "currentPlan": plan, "status": "active",
                           "currentPeriodEnd": in_days(18), "cancelAtPeriodEnd": False, "userLimit": LIMITS,
                           "billingProvider": "stripe"})

    def _preferences(self, _, user):
        return json_reply({**PREFERENCES, **user.get("preferences", {})})

    def _prefer(self, request, user):
        if not request.json.keys() <= PREFERENCES.keys():
            return fault(400, "unknown_preference")
        user.setdefault("preferences", {}).update(request.json)
        return self._preferences(request, user)

    def _firms(self, user):
        if not user.get("firm"):
            return []
        members = [{"userId": member["id"], **{key: member["attributes"][key] for key in ("name", "email")}}
                   for member in self._people.all() if member.get("firm")]
        return [{"organizationId": "firm-1", "name": FIRM, "role": user["firm"], "members": members}]

    def _deletion_options(self, _, user):
        return json_reply({"firms": self._firms(user)})

    def _transfer_fits(self, request, user):
        """Each firm needs a colleague who takes over."""
        wanted = {(firm["organizationId"], member["userId"], firm["role"])
                  for firm in self._firms(user) for member in firm["members"] if member["userId"] != user["id"]}
        given = {(item["organizationId"], item["replacementUserId"], item["role"])
                 for item in request.json["transfer"]}
        return given <= wanted and len(given) == len(self._firms(user))

    def _request_deletion(self, request, user):
        if not self._transfer_fits(request, user):
            return fault(409, "transfer_invalid")
        self._people.send_code(user, "close account")
        return json_reply({"challengeId": self._closures.issue(user["id"]), "expiresAt": in_days(1),
                           "maskedEmail": masked(user["attributes"]["email"])})

    def _confirm_deletion(self, request, user):
        if not self._transfer_fits(request, user):
            return fault(409, "transfer_invalid")
        try:
            if self._closures.read(request.json["challengeId"]) != user["id"] or request.json["confirm"] is not True:
                return fault(400, "invalid_challenge")
            self._people.use_code(user, "close account", request.json["code"])
        except Refusal:
            return fault(400, "invalid_code")
        self._people.erase(user)
        return json_reply({"status": "accepted", "requestId": str(uuid.uuid4())}, 202)

    def _register_proof(self, request, user):
        proofs = user.setdefault("proofs", [])
        if request.json["proof"] not in proofs:
            proofs.append(request.json["proof"])
        return json_reply({"registered": True})


def fault(status, code):
    return json_reply({"code": code}, status)


def in_days(days):
    moment = datetime.datetime.now(datetime.timezone.utc) + datetime.timedelta(days=days)
    return moment.strftime("%Y-%m-%dT%H:%M:%SZ")
