#include "net/links/session_seal.h"

#include "core/containers/dynamic_array.h"

namespace Kovra
{
static DynamicArray<SessionSeal *> sSeals; // newest last

template <class Condition>
static SessionSeal *FindSeal(Condition condition)
{
    for (u32 i = sSeals.GetCount(); i-- != 0;)
    {
        if (condition(*sSeals[i]))
        {
            return sSeals[i];
        }
    }
    return nullptr;
}

void SessionSeal::Begin(u64 user, const SealKeys &linkKeys)
{
    End();
    mUser = user;
    mAddress = {};
    mSeal = DatagramSeal::MakeBeside(linkKeys, mOwnToken);
    sSeals.GrowAndAppend(this);
}

void SessionSeal::End()
{
    for (u32 i = sSeals.GetCount(); i-- != 0;)
    {
        if (sSeals[i] == this)
        {
            sSeals.RemoveArrayElements(i);
        }
    }
}

SessionSeal *SessionSeal::FindByUser(u64 user)
{
    return FindSeal([user](const SessionSeal &seal) { return seal.mUser == user; });
}

SessionSeal *SessionSeal::FindByToken(u32 token)
{
    return FindSeal([token](const SessionSeal &seal) { return seal.mOwnToken == token; });
}

SessionSeal *SessionSeal::FindByAddress(const SocketAddress &address)
{
    return FindSeal([&address](const SessionSeal &seal) { return seal.mAddress == address; });
}
}
