#include "net/service/known_people.h"

#include "core/console/print.h"
#include "core/containers/dynamic_array.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "platform/system/signatures.h"
#include "saves/profile/cloud_file.h"

#include <algorithm>

namespace Kovra
{
static constexpr char kFile[] = "known_people.cld";
static constexpr u32 kMostPeople = 1000; // the oldest is forgotten

namespace
{
struct KnownPerson
{
    u64 mUser;
    PublicKey mKey;
};
DynamicArray<KnownPerson> sPeople;
u64 sWarnedOf = 0;
}

void LoadKnownPeople()
{
    sPeople.TruncateArray(0);
    DynamicArray<u8> payload;
    if (!ReadCloudFile(kFile, payload))
    {
        return;
    }
    MemoryStream stream(payload.GetData(), payload.GetCount());
    for (u32 left = ReadStreamCount(stream, sizeof(KnownPerson)); left > 0; --left)
    {
        (void)sPeople.GrowAndAppend(ReadStreamValue<KnownPerson>(stream));
    }
}

bool IsSameAsBefore(u64 user, const PublicKey &key)
{
    for (const KnownPerson &person : sPeople)
    {
        if (person.mUser == user)
        {
            if (!(person.mKey == key) && sWarnedOf != user) // warns only once, as he tries again and again
            {
                sWarnedOf = user;
                ConsolePrint(u"Somebody is impersonating a player you have met");
            }
            return person.mKey == key;
        }
    }
    return true;
}

void RememberPerson(u64 user, const PublicKey &key)
{
    if (std::ranges::find(sPeople, user, &KnownPerson::mUser) != sPeople.end())
    {
        return;
    }
    if (sPeople.GetCount() >= kMostPeople)
    {
        sPeople.RemoveArrayElements(0);
    }
    (void)sPeople.GrowAndAppend({user, key});
    MemoryStream stream;
    WriteStreamU32(stream, sPeople.GetCount());
    WriteStreamBytes(stream, sPeople.GetCount() * u32(sizeof(KnownPerson)), sPeople.GetData());
    SaveCloudFile(kFile, stream.GetData());
}
}
