/*
 * Signs and verifies with libsodium's detached signatures. The key pair is computed from the seed
 * alone, so keeping the seed is enough to get it back. MakeSigningKey and IsSignedBy start the
 * library before they use it.
 */
#include "platform/system/signatures.h"

#include <cstdlib>
#include <cstring>
#include <sodium.h>

namespace Kovra
{
static_assert(SigningKey::kSeedSize == crypto_sign_SEEDBYTES && sizeof(PublicKey) == crypto_sign_PUBLICKEYBYTES &&
              sizeof(SigningKey::mSecret) == crypto_sign_SECRETKEYBYTES && sizeof(Signature) == crypto_sign_BYTES);

static void StartSodium()
{
    // Returns 1 if the library is already running, so repeated calls are fine; only negative
    // results are failures.
    if (sodium_init() < 0)
    {
        abort(); // without random numbers no key is safe
    }
}

SigningKey MakeSigningKey(const u8 (&seed)[SigningKey::kSeedSize])
{
    StartSodium();
    SigningKey key;
    crypto_sign_seed_keypair(key.mPublic.mBytes, key.mSecret, seed);
    return key;
}

Signature SignData(const SigningKey &key, Span<const u8> data)
{
    Signature signature;
    crypto_sign_detached(signature.mBytes, nullptr, data.mData, data.mCount, key.mSecret);
    return signature;
}

bool IsSignedBy(const PublicKey &key, Span<const u8> data, const Signature &signature)
{
    StartSodium();
    return crypto_sign_verify_detached(signature.mBytes, data.mData, data.mCount, key.mBytes) == 0;
}

u32 HashPublicKey(const PublicKey &key)
{
    u8 hash[crypto_generichash_BYTES_MIN];
    crypto_generichash(hash, sizeof hash, key.mBytes, sizeof key.mBytes, nullptr, 0);
    u32 number;
    // Takes the first four bytes in the machine's byte order, so the id depends on that order.
    memcpy(&number, hash, sizeof number);
    return number;
}
}
