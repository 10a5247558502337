#include "net/links/server_handshake.h"

#include "core/cipher/cipher_keys.h"
#include "platform/system/secure_random.h"
#include "resources/files/content_packs.h"
#include "saves/users/local_user.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

namespace Kovra
{
namespace
{
struct Ticket
{
    PublicKey mKey;
    Signature mSignature; // of SignedText
};

struct ServerAnswer
{
    static constexpr u32 kMostPacks = 8;

    u32 mPacks[kMostPacks] = {}; // encrypted
    u8 mPackCount = 0;
    u8 mUnused1[7] = {};
    u64 mUser = 0;
    u32 mTicketSize = sizeof(Ticket);
    u32 mUnused2 = 0;
    Ticket mTicket;
};
static_assert(sizeof(ServerAnswer) == kServerAnswerSize);

/// mWords separates these signatures from all others that the key makes.
struct SignedText
{
    SignedText(const ServerQuestion &question, const PublicKey &player) : mQuestion(question), mPlayer(player) {}

    Span<const u8> GetBytes() const { return {reinterpret_cast<const u8 *>(this), u32(sizeof *this)}; }

    char mWords[16] = "joins a server";
    ServerQuestion mQuestion;
    PublicKey mPlayer;
};
}

static Span<const u8> GetServersText(const ServerQuestion &question)
{
    return {reinterpret_cast<const u8 *>(&question), u32(offsetof(ServerQuestion, mSignature))};
}

ServerQuestion MakeServerQuestion(const SigningKey &server, const ExchangeKey &fresh,
                                  const u8 (&playersFresh)[ExchangeKey::kSize])
{
    ServerQuestion question = {
        .mServer = MakeUserId(server.mPublic), .mChallenge = MakeSecureRandom<u32>(), .mKey = server.mPublic};
    memcpy(question.mPlayersFresh, playersFresh, sizeof playersFresh);
    memcpy(question.mServersFresh, fresh.mPublic, sizeof fresh.mPublic);
    question.mSignature = SignData(server, GetServersText(question));
    return question;
}

bool CheckServerQuestion(const ServerQuestion &question, const u8 (&playersFresh)[ExchangeKey::kSize])
{
    return question.mServer == MakeUserId(question.mKey) &&
           memcmp(question.mPlayersFresh, playersFresh, sizeof playersFresh) == 0 &&
           IsSignedBy(question.mKey, GetServersText(question), question.mSignature);
}

void AnswerServer(const ServerQuestion &question, const SigningKey &key, u8 (&outAnswer)[kServerAnswerSize])
{
    ServerAnswer answer;
    const Span<const u32> packs = GetContentPacks();
    answer.mPackCount = u8(std::min(packs.mCount, ServerAnswer::kMostPacks));
    std::copy_n(packs.mData, answer.mPackCount, answer.mPacks);
    EncipherBlocks(answer.mPacks, sizeof answer.mPacks, GetCipherKey(CipherKeyUse::Handshake));
    answer.mUser = MakeUserId(key.mPublic);
    answer.mTicket = {key.mPublic, SignData(key, SignedText(question, key.mPublic).GetBytes())};
    memcpy(outAnswer, &answer, sizeof answer);
}

bool CheckServerAnswer(const ServerQuestion &question, Span<const u8> data, u64 &outUser, PublicKey &outKey)
{
    ServerAnswer answer;
    if (data.mCount != sizeof answer)
    {
        return false;
    }
    memcpy(&answer, data.mData, sizeof answer);
    outUser = answer.mUser;
    outKey = answer.mTicket.mKey;
    return answer.mTicketSize == sizeof(Ticket) && answer.mPackCount <= ServerAnswer::kMostPacks &&
           answer.mUser == MakeUserId(answer.mTicket.mKey) &&
           IsSignedBy(
               answer.mTicket.mKey, SignedText(question, answer.mTicket.mKey).GetBytes(), answer.mTicket.mSignature);
}
}
