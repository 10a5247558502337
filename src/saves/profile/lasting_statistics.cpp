#include "saves/profile/lasting_statistics.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "saves/profile/profile_files.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
static constexpr const char *kNames[] = {"DRAVIK2_STAT_PLAYED_TIME",
                                         "DRAVIK2_STAT_CURRENT_EXP",
                                         "DRAVIK2_STAT_TOTAL_EXP",
                                         "DRAVIK2_STAT_RANK",
                                         "DRAVIK2_STAT_KILLS",
                                         "DRAVIK2_STAT_DEATHS",
                                         "DRAVIK2_STAT_NON_AI_KILLS",
                                         "DRAVIK2_STATID_TIMELEFT_BONUS",
                                         "DRAVIK2_STAT_DOGTAGS",
                                         "DRAVIK2_STAT_NUM_OF_MATCHES"};
static_assert(std::size(kNames) == kNamedStatisticCount);

static bool Exists(u32 id)
{
    return id >= kFirstLasting && id <= kLastLasting;
}

const char *GetLastingStatisticName(u32 id)
{
    const u32 place = id - kFirstLasting;
    return !Exists(id) ? nullptr : place < std::size(kNames) ? kNames[place] : "PLACEHOLDER";
}

i32 GetLastingStatistic(u32 id)
{
    return Exists(id) ? gLastingStatistics[id - kFirstLasting] : 0;
}

void SetLastingStatistic(u32 id, i32 value)
{
    if (Exists(id) && GetLastingStatistic(id) != value)
    {
        gLastingStatistics[id - kFirstLasting] = value;
        ChangeProfile(ProfileFile::Achievements);
    }
}

void AddLastingStatistic(u32 id, u32 amount)
{
    constexpr i64 kMost = 0x7FFFFFFF;
    SetLastingStatistic(id, static_cast<i32>(std::min(GetLastingStatistic(id) + i64(amount), kMost)));
}

void ResetLastingStatistics()
{
    for (u32 id = kFirstLasting; id <= kLastLasting; ++id)
    {
        SetLastingStatistic(id, 0);
    }
    SaveProfile();
}

static bool PrintIsReady()
{
    return ConsolePrint(u"1"); // they are read before anybody can ask
}

static bool Reset()
{
    ResetLastingStatistics();
    return true;
}

void RegisterLastingStatistics()
{
    const ConsolePermissionScope scope(kConsoleInputLine);
    RegisterCommand(u"Dravik2.Stats.IsInitComplete", PrintIsReady);
    RegisterCommand(u"Dravik2.Stats.ResetAllStats", Reset);
}
}
