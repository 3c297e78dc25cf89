"""The devices that the user pool remembers, once it was told to. Each is known by a key, and by a password that it
chose itself."""

import base64
import binascii
import secrets
import uuid

from people import Refusal


def new_device(region):
    """Names for a device that signs in without one."""
    return {"DeviceKey": f"{region}_{uuid.uuid4()}", "DeviceGroupKey": f"-{secrets.token_urlsafe(6)}"}


def confirm_device(user, offered, given):
    """From now on the device that got the `offered` names belongs to the user."""
    if offered is None or given["DeviceKey"] != offered["DeviceKey"]:
        raise Refusal("InvalidParameterException", "Invalid device key given.")
    proof = given["DeviceSecretVerifierConfig"]
    user["devices"][offered["DeviceKey"]] = {
        "group": offered["DeviceGroupKey"],
        "salt": f"{_number(proof['Salt']):x}",
        "verifier": f"{_number(proof['PasswordVerifier']):x}",
    }


def find_device(user, key):
    if key not in user["devices"]:
        raise Refusal("ResourceNotFoundException", "Device does not exist.")
    return user["devices"][key]


def _number(text):
    """Numbers travel with their sign, which is the first bit."""
    try:
        number = int.from_bytes(base64.b64decode(text, validate=True), "big", signed=True)
    except binascii.Error:
        number = 0
    if number <= 0:
        raise Refusal("InvalidParameterException", "Invalid device secret verifier config.")
    return number
