/*
 * Implements the password proof on libsodium's ristretto255 group. For a password point P and the
 * secret numbers a and b, the parties exchange aP and bP, and both reach abP. That shared point is
 * never sent: ProvePassword uses it as the key of a digest, and CheckPassword computes the digest
 * again from its own side.
 */
#include "platform/system/password_proof.h"

#include "platform/system/secure_random.h"

#include <sodium.h>

// Both sides turn the password into a point and multiply it by a secret number of their own. Each then multiplies the
// other's point by its own number, too. Both results are the same only if the passwords are.

namespace Kovra
{
static_assert(PasswordLock::kSize == crypto_core_ristretto255_BYTES &&
              PasswordLock::kSize == crypto_core_ristretto255_SCALARBYTES);

static void MakeNumber(u8 (&outNumber)[PasswordLock::kSize])
{
    // Twice as many random bytes as the result needs: reducing only 32 bytes would make some
    // numbers noticeably more likely than others.
    u8 random[crypto_core_ristretto255_NONREDUCEDSCALARBYTES];
    FillWithSecureRandom(random, sizeof random);
    crypto_core_ristretto255_scalar_reduce(outNumber, random);
}

static bool MultiplyPassword(Span<const u8> password, const u8 (&number)[PasswordLock::kSize],
                             u8 (&outPoint)[PasswordLock::kSize])
{
    // Used as the hash's key, so that a plain hash of the same password leads to a different
    // point. Both sides need the same text, including its final zero, which sizeof counts.
    static constexpr char kPurpose[] = "knows the password";
    u8 hash[crypto_core_ristretto255_HASHBYTES];
    u8 point[crypto_core_ristretto255_BYTES];
    crypto_generichash(
        hash, sizeof hash, password.mData, password.mCount, reinterpret_cast<const u8 *>(kPurpose), sizeof kPurpose);
    crypto_core_ristretto255_from_hash(point, hash);
    return crypto_scalarmult_ristretto255(outPoint, number, point) == 0;
}

static bool MakeDigest(const u8 (&number)[PasswordLock::kSize], const u8 (&theirPoint)[PasswordLock::kSize],
                       const u8 (&lock)[PasswordLock::kSize], Span<const u8> context, PasswordProof &proof)
{
    u8 shared[crypto_core_ristretto255_BYTES];
    // Fails if their point isn't a valid encoding or the product is the neutral element, which
    // would be the same for every number.
    if (crypto_scalarmult_ristretto255(shared, number, theirPoint) != 0)
    {
        return false;
    }
    crypto_generichash_state state;
    // The digest also covers both points and the context, so a proof fits only this lock and this
    // context. proof.mPoint must be set before.
    crypto_generichash_init(&state, shared, sizeof shared, sizeof proof.mDigest);
    crypto_generichash_update(&state, lock, sizeof lock);
    crypto_generichash_update(&state, proof.mPoint, sizeof proof.mPoint);
    crypto_generichash_update(&state, context.mData, context.mCount);
    crypto_generichash_final(&state, proof.mDigest, sizeof proof.mDigest);
    return true;
}

PasswordLock MakePasswordLock(Span<const u8> password)
{
    PasswordLock lock;
    do
    {
        MakeNumber(lock.mSecret);
    } while (!MultiplyPassword(password, lock.mSecret, lock.mPoint));
    return lock;
}

bool ProvePassword(Span<const u8> password, const u8 (&lock)[PasswordLock::kSize], Span<const u8> context,
                   PasswordProof &outProof)
{
    u8 number[PasswordLock::kSize];
    MakeNumber(number);
    // The order matters: MultiplyPassword fills mPoint, which MakeDigest then hashes.
    return MultiplyPassword(password, number, outProof.mPoint) && MakeDigest(number, lock, lock, context, outProof);
}

bool CheckPassword(const PasswordLock &lock, Span<const u8> context, const PasswordProof &proof)
{
    // The copy supplies the prover's point to MakeDigest, which replaces only the digest. The
    // comparison takes the same time wherever the digests differ.
    PasswordProof expected = proof;
    return MakeDigest(lock.mSecret, proof.mPoint, lock.mPoint, context, expected) &&
           sodium_memcmp(expected.mDigest, proof.mDigest, sizeof proof.mDigest) == 0;
}
}
