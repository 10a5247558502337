#include "frontend/screens/achievement_page.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/name_hash.h"
#include "frontend/hud/shot_scores.h"
#include "game/achievements/achievements.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

namespace Kovra
{
static bool PrintEntry(const AchievementState &state, const char *ending)
{
    const char16_t *text = FindText(HashName(Names::kMenuTexts), HashNameContinue(HashName(state.mName), ending));
    return ConsolePrintLine(text ? text : u"");
}

static bool PrintName(const AchievementState &state)
{
    return PrintEntry(state, ".Name");
}

static bool PrintText(const AchievementState &state)
{
    return PrintEntry(state, ".Text");
}

static bool PrintIsWon(const AchievementState &state)
{
    return ConsolePrint(u"%d", state.mIsWon);
}

static bool PrintProgress(const AchievementState &state)
{
    return state.mTarget > 1 ? ConsolePrint(u"%u / %u", state.mCurrent, state.mTarget) : ConsolePrintLine(u"");
}

/// For commands that take the index of a row.
template <bool (*Print)(const AchievementState &)>
static bool ForRow(i32 row, bool noArgument)
{
    AchievementState state;
    return noArgument || (row >= 0 && GetOfferedAchievement(static_cast<u32>(row), state) && Print(state));
}

void RegisterAchievementPage()
{
    RegisterUnsignedCommand(u"FrontEnd.Achievements.Name", ForRow<PrintName>);
    RegisterUnsignedCommand(u"FrontEnd.Achievements.Text", ForRow<PrintText>);
    RegisterUnsignedCommand(u"FrontEnd.Achievements.Progress", ForRow<PrintProgress>);
    RegisterUnsignedCommand(u"FrontEnd.Achievements.IsWon", ForRow<PrintIsWon>);
}

void ShowAchievementNotices()
{
    for (const AchievementNotice *notice; (notice = GetAchievementNotice()) != nullptr; RemoveAchievementNotice())
    {
        if (!QueueReward({.mName = GetAchievementNameKey(notice->mAchievement),
                          .mValue = static_cast<f32>(notice->mCurrent),
                          .mTarget = static_cast<f32>(notice->mTarget),
                          .mIsWon = notice->mIsWon}))
        {
            return; // the HUD's queue is full
        }
    }
}
}
