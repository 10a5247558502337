#include "entity/messages/achievement_triggers.h"

#include "core/containers/hash_table.h"

namespace Kovra
{
static HashTable<AchievementTrigger> sTriggers(32);

bool SetAchievementTrigger(NameHash event, AchievementTrigger trigger)
{
    return sTriggers.InsertHashEntry(event, trigger);
}

void ClearAchievementTriggers()
{
    sTriggers.DestroyHashTable();
}

void RaiseAchievementEvent(NameHash event, i32 value)
{
    if (const AchievementTrigger *trigger = sTriggers.FindHashEntry(event))
    {
        (*trigger)(value);
    }
}
}
