#pragma once

// How a player proves to a server who he is. The server asks with a number that it has never used before, and the
// player signs it with the key that his user number is made from.
//
//     server                          player
//     ServerQuestion ->               <- answer: his content packs, his user, and a ticket
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct PublicKey;
struct SigningKey;

// Types of link messages
inline constexpr u16 kServerQuestion = 101;
inline constexpr u16 kServerAnswer = 102;

/// Its layout can't change, nor can that of the answer.
struct ServerQuestion
{
    u64 mServer = 0; // its user
    u32 mMode = 1;   // 0: it takes everybody's word
    u32 mChallenge = 0;
};
static_assert(sizeof(ServerQuestion) == 16);

inline constexpr u32 kServerAnswerSize = 152;

ServerQuestion MakeServerQuestion(u64 server);
void AnswerServer(const ServerQuestion &question, const SigningKey &key, u8 (&outAnswer)[kServerAnswerSize]);
/// False when the answer is damaged, somebody else's, or meant for another question.
[[nodiscard]] bool CheckServerAnswer(const ServerQuestion &question, Span<const u8> answer, u64 &outUser,
                                     PublicKey &outKey);
}
