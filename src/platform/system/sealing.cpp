/*
 * Builds sealed conversations on libsodium. MakeExchangeKey and AgreeOnKeys lead to one secret key
 * for each direction, which SealData and OpenSealed use with a number supplied by the caller.
 * DatagramSeal does the numbering itself: it writes token and number before the sealed data, and
 * on receipt remembers which numbers have already arrived.
 */
#include "platform/system/sealing.h"

#include "platform/system/secure_random.h"

#include <cstring>
#include <sodium.h>

namespace Kovra
{
static_assert(kSealSize == crypto_aead_chacha20poly1305_ietf_ABYTES &&
              sizeof(SealKeys::mSend) == crypto_aead_chacha20poly1305_ietf_KEYBYTES &&
              ExchangeKey::kSize == crypto_scalarmult_BYTES);

// The cipher's 12-byte nonce: the number in the first 8 bytes, in the machine's byte order, then
// zeros. Different numbers therefore give different nonces.
struct Nonce
{
    explicit Nonce(u64 number) { memcpy(mBytes, &number, sizeof number); }

    u8 mBytes[crypto_aead_chacha20poly1305_ietf_NPUBBYTES] = {};
};

ExchangeKey MakeExchangeKey()
{
    ExchangeKey key;
    FillWithSecureRandom(key.mSecret, sizeof key.mSecret);
    crypto_scalarmult_base(key.mPublic, key.mSecret);
    return key;
}

bool AgreeOnKeys(const ExchangeKey &own, const u8 (&theirs)[ExchangeKey::kSize], Span<const u8> context, bool isCaller,
                 SealKeys &outKeys)
{
    u8 shared[crypto_scalarmult_BYTES];
    // Fails if the shared secret would be all zeros, which certain public values cause whatever
    // the own secret is.
    if (crypto_scalarmult(shared, own.mSecret, theirs) != 0)
    {
        return false;
    }
    u8 secrets[sizeof(SealKeys)];
    // One hash yields both keys, with the shared secret as its key. Parties with different
    // contexts get unrelated keys and can't open each other's data.
    crypto_generichash(secrets, sizeof secrets, context.mData, context.mCount, shared, sizeof shared);
    // The caller sends with the first half and receives with the second, the other party the
    // reverse, so exactly one of them must pass isCaller. With a key for each direction, both may
    // use the same numbers.
    memcpy(outKeys.mSend, secrets + (isCaller ? 0 : sizeof outKeys.mSend), sizeof outKeys.mSend);
    memcpy(outKeys.mReceive, secrets + (isCaller ? sizeof outKeys.mSend : 0), sizeof outKeys.mReceive);
    return true;
}

void SealData(const SealKeys &keys, u64 number, Span<const u8> open, Span<const u8> data, u8 *outSealed)
{
    crypto_aead_chacha20poly1305_ietf_encrypt(outSealed,
                                              nullptr,
                                              data.mData,
                                              data.mCount,
                                              open.mData,
                                              open.mCount,
                                              nullptr,
                                              Nonce(number).mBytes,
                                              keys.mSend);
}

bool OpenSealed(const SealKeys &keys, u64 number, Span<const u8> open, Span<const u8> sealed, u8 *outData)
{
    return crypto_aead_chacha20poly1305_ietf_decrypt(outData,
                                                     nullptr,
                                                     nullptr,
                                                     sealed.mData,
                                                     sealed.mCount,
                                                     open.mData,
                                                     open.mCount,
                                                     Nonce(number).mBytes,
                                                     keys.mReceive) == 0;
}

// Derives a new key and a token from each key of the first conversation. One party's mSend is the
// other's mReceive, so both compute the same tokens without sending them. As the keys are new, the
// numbers can start over.
DatagramSeal DatagramSeal::MakeBeside(const SealKeys &keys, u32 &outOwnToken)
{
    static constexpr char kPurpose[crypto_kdf_CONTEXTBYTES] = {'b', 'e', 's', 'i', 'd', 'e'};
    struct
    {
        u8 mKey[32];
        u32 mToken;
    } sending, receiving;
    // The derived bytes are written straight over the struct, so it must have no padding.
    static_assert(sizeof sending == 36 && sizeof keys.mSend == crypto_kdf_KEYBYTES);
    crypto_kdf_derive_from_key(reinterpret_cast<u8 *>(&sending), sizeof sending, 1, kPurpose, keys.mSend);
    crypto_kdf_derive_from_key(reinterpret_cast<u8 *>(&receiving), sizeof receiving, 1, kPurpose, keys.mReceive);
    DatagramSeal seal;
    memcpy(seal.mKeys.mSend, sending.mKey, sizeof sending.mKey);
    memcpy(seal.mKeys.mReceive, receiving.mKey, sizeof receiving.mKey);
    seal.mTheirToken = sending.mToken;
    outOwnToken = receiving.mToken;
    return seal;
}

u32 DatagramSeal::Seal(Span<const u8> data, u8 *outDatagram)
{
    ++mSent;
    memcpy(outDatagram, &mTheirToken, sizeof mTheirToken);
    memcpy(outDatagram + 4, &mSent, sizeof mSent);
    // The token is authenticated as open data. The number needs no such protection: it is the
    // nonce, and a changed one makes opening fail.
    SealData(mKeys, mSent, {outDatagram, 4}, data, outDatagram + 12);
    return data.mCount + kAddedSize;
}

bool DatagramSeal::Open(Span<const u8> datagram, u8 *outData)
{
    // Also keeps the subtraction of the 12 header bytes below from wrapping.
    if (datagram.mCount < kAddedSize)
    {
        return false;
    }
    u64 number;
    memcpy(&number, datagram.mData + 4, sizeof number);
    // Accepts each number once, and none that is too old to check.
    const bool isNewest = number > mHighest;
    // How far the number is from the highest so far. With mHighest at 100, number 97 has distance
    // 3 and is refused if bit 3 of mSeen is set; 36 has distance 64 and is too old. That limit is
    // tested first, because shifting by 64 is undefined.
    const u64 distance = isNewest ? number - mHighest : mHighest - number;
    if ((!isNewest && (distance >= 64 || mSeen >> distance & 1)) ||
        !OpenSealed(mKeys, number, {datagram.mData, 4}, {datagram.mData + 12, datagram.mCount - 12}, outData))
    {
        return false;
    }
    // The state changes only after the seal has proved genuine. Otherwise a forged high number
    // would make the real datagrams after it look too old.
    if (isNewest)
    {
        // Going from 100 to 102 shifts the mask by 2: bit 2 now stands for 100, bit 1 for 101,
        // which may still come, and bit 0 for 102. After a jump of 64 or more, no earlier number
        // is left in the mask.
        mSeen = distance < 64 ? mSeen << distance | 1 : 1;
        mHighest = number;
    }
    else
    {
        mSeen |= u64{1} << distance;
    }
    return true;
}
}
