"""The identity provider's user pool: the operations of its public protocol that a client may call."""

from devices import confirm_device
from hosts.aws_json import answer, refuse
from people import Refusal
from sign_ins import check_password, masked
from web import json_reply


class UserPool:
    def __init__(self, settings, people, tokens, sign_ins):
        self._settings = settings
        self._people = people
        self._tokens = tokens
        self._sign_ins = sign_ins
        self._operations = {
            "SignUp": self._sign_up,
            "ConfirmSignUp": self._confirm_sign_up,
            "ResendConfirmationCode": self._resend_code,
            "InitiateAuth": self._initiate,
            "RespondToAuthChallenge": self._respond,
            "GetTokensFromRefreshToken": self._refresh,
            "ConfirmDevice": self._confirm_device,
            "ForgotPassword": self._forgot_password,
            "ConfirmForgotPassword": self._confirm_forgot_password,
            "ChangePassword": self._change_password,
            "GetUser": self._get_user,
            "GlobalSignOut": self._sign_out_everywhere,
            "RevokeToken": self._revoke,
        }

    def routes(self):
        return {
            "POST /": self._answer,
            f"GET /{self._settings.user_pool}/.well-known/jwks.json": lambda _: json_reply(self._tokens.key_set()),
        }

    def _answer(self, request):
        if request.json.get("ClientId", self._settings.client) != self._settings.client:
            return refuse("ResourceNotFoundException", "User pool client does not exist.")
        return answer(self._operations, request)

    def _sign_up(self, given):
        attributes = {entry["Name"]: entry["Value"] for entry in given.get("UserAttributes", ())}
        if "@" not in given["Username"]:
            raise Refusal("InvalidParameterException", "Username should be an email.")
        check_password(given["Password"])
        if self._people.find(given["Username"]):
            raise Refusal("UsernameExistsException", "An account with the given email already exists.")
        user = self._people.add(given["Username"], given["Password"], attributes.get("name"), "UNCONFIRMED")
        return {"UserConfirmed": False, "UserSub": user["id"], **self._send(user, "sign up")}

    def _confirm_sign_up(self, given):
        user = self._user(given)
        if user["status"] != "UNCONFIRMED":
            raise Refusal("NotAuthorizedException", f"User cannot be confirmed. Current status is {user['status']}")
        self._people.use_code(user, "sign up", given["ConfirmationCode"])
        user["status"] = "CONFIRMED"
        return {}

    def _resend_code(self, given):
        user = self._user(given)
        if user["status"] != "UNCONFIRMED":
            raise Refusal("InvalidParameterException", "User is already confirmed.")
        return self._send(user, "sign up")

    def _initiate(self, given):
        values = given["AuthParameters"]
        if given["AuthFlow"] == "USER_SRP_AUTH":
            return self._sign_ins.begin(values["USERNAME"], values["SRP_A"])
        if given["AuthFlow"] in ("REFRESH_TOKEN_AUTH", "REFRESH_TOKEN"):
            self._tokens.require_refresh_flow()
            renewed = self._tokens.refresh(values["REFRESH_TOKEN"], values.get("DEVICE_KEY"))
            return {"AuthenticationResult": renewed, "ChallengeParameters": {}}
        raise Refusal("InvalidParameterException", f"{given['AuthFlow']} flow not enabled for this client")

    def _respond(self, given):
        return self._sign_ins.answer(given["ChallengeName"], given.get("Session"), given["ChallengeResponses"])

    def _refresh(self, given):
        return {"AuthenticationResult": self._tokens.refresh(given["RefreshToken"], given.get("DeviceKey"))}

    def _confirm_device(self, given):
        session = self._tokens.session_of_access_token(given["AccessToken"])
        confirm_device(self._people.find(session["user"]), session["offered"], given)
        return {"UserConfirmationNecessary": False}

    def _forgot_password(self, given):
        user = self._user(given)
        if user["status"] == "UNCONFIRMED":
            raise Refusal("InvalidParameterException",
                          "Cannot reset password for the user as there is no registered/verified email or phone_number")
        if user["status"] == "FORCE_CHANGE_PASSWORD":
            raise Refusal("NotAuthorizedException", "User password cannot be reset in the current state.")
        return self._send(user, "new password")

    def _confirm_forgot_password(self, given):
        user = self._user(given)
        check_password(given["Password"])
        self._people.use_code(user, "new password", given["ConfirmationCode"])
        self._people.set_password(user, given["Password"])
        user["status"] = "CONFIRMED"
        return {}

    def _change_password(self, given):
        user = self._tokens.user_of_access_token(given["AccessToken"])
        if "verifier" not in user or not self._people.has_password(user, given["PreviousPassword"]):
            raise Refusal("NotAuthorizedException", "Incorrect username or password.")
        check_password(given["ProposedPassword"])
        self._people.set_password(user, given["ProposedPassword"])
        return {}

    def _get_user(self, given):
        user = self._tokens.user_of_access_token(given["AccessToken"])
        attributes = {"sub": user["id"], "email_verified": "true", **user["attributes"]}
        return {"Username": user["id"],
                "UserAttributes": [{"Name": name, "Value": value} for name, value in attributes.items()]}

    def _sign_out_everywhere(self, given):
        self._tokens.end_all(self._tokens.user_of_access_token(given["AccessToken"])["id"])
        return {}

    def _revoke(self, given):
        self._tokens.end(given["Token"])
        return {}

    def _user(self, given):
        user = self._people.find(given["Username"])
        if user is None:
            raise Refusal("UserNotFoundException", "Username/client id combination not found.")
        return user

    def _send(self, user, purpose):
        self._people.send_code(user, purpose)
        return {"CodeDeliveryDetails": {"AttributeName": "email", "DeliveryMedium": "EMAIL",
                                        "Destination": masked(user["attributes"]["email"])}}
