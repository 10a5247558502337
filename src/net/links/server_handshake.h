#pragma once

// How a server and a player authenticate each other. Each creates a fresh key for the connection, and signs both fresh
// keys together with the server's own. So nobody can relay the proof to a third party, and all later messages are
// encrypted for these two.
//
//     player                          server
//     fresh key ->                    <- ServerQuestion, and the lobby's greeting
//     answer: content packs, user, and a ticket; then the request to join ->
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

/// Its layout and that of the answer must not change.
struct ServerQuestion
{
    u64 mServer = 0; // its user id
    u32 mMode = 1;   // 0: the server doesn't verify identities
    u32 mChallenge = 0;
    PublicKey mKey; // the server's
    u8 mPlayersFresh[ExchangeKey::kSize] = {};
    u8 mServersFresh[ExchangeKey::kSize] = {};
    Signature mSignature; // of all the above
};
static_assert(sizeof(ServerQuestion) == 176);

inline constexpr u32 kServerAnswerSize = 152;

ServerQuestion MakeServerQuestion(const SigningKey &server, const ExchangeKey &fresh,
                                  const u8 (&playersFresh)[ExchangeKey::kSize]);
/// Returns true if the server holds the key in its question, and the question is for the connection with that fresh
/// key.
[[nodiscard]] bool CheckServerQuestion(const ServerQuestion &question, const u8 (&playersFresh)[ExchangeKey::kSize]);
void AnswerServer(const ServerQuestion &question, const SigningKey &key, u8 (&outAnswer)[kServerAnswerSize]);
/// Returns false if the answer is damaged, signed by somebody else, or meant for another question.
[[nodiscard]] bool CheckServerAnswer(const ServerQuestion &question, Span<const u8> answer, u64 &outUser,
                                     PublicKey &outKey);
}
