#pragma once

// How a server and a player prove to each other who they are. Each makes a fresh key for the line, and signs both of
// them together with the server's own: so nobody can pass on what he was told, and what follows is sealed for the two.
//
//     player                          server
//     his fresh key ->                <- ServerQuestion, and a greeting of the lobby's
//     answer: his content packs, his user, and a ticket; then his wish to join ->
//
// Main thread.

#include "core/types.h"
#include "platform/system/sealing.h"
#include "platform/system/signatures.h"

namespace Kovra
{

// Types of link messages
inline constexpr u16 kServerQuestion = 101;
inline constexpr u16 kServerAnswer = 102;

/// Its layout can't change, nor can that of the answer.
struct ServerQuestion
{
    u64 mServer = 0; // its user
    u32 mMode = 1;   // 0: it takes everybody's word
    u32 mChallenge = 0;
    PublicKey mKey; // the server's
    u8 mPlayersFresh[ExchangeKey::kSize] = {};
    u8 mServersFresh[ExchangeKey::kSize] = {};
    Signature mSignature; // of all above
};
static_assert(sizeof(ServerQuestion) == 176);

inline constexpr u32 kServerAnswerSize = 152;

ServerQuestion MakeServerQuestion(const SigningKey &server, const ExchangeKey &fresh,
                                  const u8 (&playersFresh)[ExchangeKey::kSize]);
/// Whether who asks holds the key that he shows, and means the line with that fresh key.
[[nodiscard]] bool CheckServerQuestion(const ServerQuestion &question, const u8 (&playersFresh)[ExchangeKey::kSize]);
void AnswerServer(const ServerQuestion &question, const SigningKey &key, u8 (&outAnswer)[kServerAnswerSize]);
/// False when the answer is damaged, somebody else's, or meant for another question.
[[nodiscard]] bool CheckServerAnswer(const ServerQuestion &question, Span<const u8> answer, u64 &outUser,
                                     PublicKey &outKey);
}
