"""The service's side of the provider's password exchange: SRP-6a in the 3072-bit group of RFC 5054, SHA-256."""

import hashlib
import hmac
import secrets

GROUP = int("".join("""
    FFFFFFFFFFFFFFFFC90FDAA22168C234C4C6628B80DC1CD129024E088A67CC74020BBEA63B139B22514A08798E3404DD
    EF9519B3CD3A431B302B0A6DF25F14374FE1356D6D51C245E485B576625E7EC6F44C42E9A637ED6B0BFF5CB6F406B7ED
    EE386BFB5A899FA5AE9F24117C4B1FE649286651ECE45B3DC2007CB8A163BF0598DA48361C55D39A69163FA8FD24CF5F
    83655D23DCA3AD961C62F356208552BB9ED529077096966D670C354E4ABC9804F1746C08CA18217C32905E462E36CE3B
    E39E772C180E86039B2783A2EC07A28FB5C55DF06F4C52C9DE2BCBF6955817183995497CEA956AE515D2261898FA0510
    15728E5A8AAAC42DAD33170D04507A33A85521ABDF1CBA64ECFB850458DBEF0A8AEA71575D060C7DB3970F85A6E1E4C7
    ABF5AE8CDB0933D71E8C94E04A25619DCEE3D2261AD2EE6BF12FFA06D98A0864D87602733EC86A64521F2B18177B200C
    BBE117577A615D6C770988C0BAD946E208E24FA074E5AB3143DB5BFCE0FD108E4B82D120A93AD2CAFFFFFFFFFFFFFFFF
""".split()), 16)
GENERATOR = 2


def verifier(pool_name, user, password, salt):
    """What the service keeps in place of the password."""
    identity = hashlib.sha256(f"{pool_name}{user}:{password}".encode()).digest()
    return pow(GENERATOR, _hash(_bytes(salt), identity), GROUP)


class Exchange:
    """One sign-in: `public` goes to the client, `key` is what both sides know if the password was right."""

    def __init__(self, client_public, of_user):
        if client_public % GROUP == 0:
            raise ValueError("this public value would make the key known to anybody")
        secret = secrets.randbits(256)
        self.public = (_MULTIPLIER * of_user + pow(GENERATOR, secret, GROUP)) % GROUP
        scramble = _hash(_bytes(client_public), _bytes(self.public))
        shared = pow(client_public * pow(of_user, scramble, GROUP), secret, GROUP)
        extracted = hmac.digest(_bytes(scramble), _bytes(shared), "sha256")
        self.key = hmac.digest(extracted, b"Caldera Derived Key\x01", "sha256")[:16]


def _bytes(number):
    """Big-endian, with a leading zero byte where the first bit would read as a sign."""
    return number.to_bytes(number.bit_length() // 8 + 1, "big")


def _hash(*parts):
    return int.from_bytes(hashlib.sha256(b"".join(parts)).digest(), "big")


_MULTIPLIER = _hash(_bytes(GROUP), _bytes(GENERATOR))
