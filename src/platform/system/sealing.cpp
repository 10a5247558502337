#include "platform/system/sealing.h"

#include "platform/system/secure_random.h"

#include <cstring>
#include <sodium.h>

namespace Kovra
{
static_assert(kSealSize == crypto_aead_chacha20poly1305_ietf_ABYTES &&
              sizeof(SealKeys::mSend) == crypto_aead_chacha20poly1305_ietf_KEYBYTES &&
              ExchangeKey::kSize == crypto_scalarmult_BYTES);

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
    if (crypto_scalarmult(shared, own.mSecret, theirs) != 0)
    {
        return false;
    }
    u8 secrets[sizeof(SealKeys)];
    crypto_generichash(secrets, sizeof secrets, context.mData, context.mCount, shared, sizeof shared);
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
}
