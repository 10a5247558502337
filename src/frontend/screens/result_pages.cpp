#include "frontend/screens/result_pages.h"

#include "core/text/name_hash.h"
#include "frontend/screens/result_statistics.h"
#include "gui/gui.h"
#include "resources/data_names.h"
#include "world/flow/flow_hooks.h"
#include "world/flow/game_rules.h"
#include "world/flow/game_settings.h"

#include <initializer_list>

namespace Kovra
{
static constexpr NameHash kCompletePage = HashName(Names::kMissionCompletePage);
static constexpr NameHash kFailurePage = HashName(Names::kGameOverPage);

static bool IsShowingResults()
{
    return IsMenuPageListedOpen(kCompletePage) || IsMenuPageListedOpen(kFailurePage);
}

void OnLevelEnd()
{
    if (IsMultiplayerGame() || gGameSettings.mIsBenchmark)
    {
        return;
    }
    const EndGamePayload &result = GetLevelResult();
    for (const u32 silent : {3u, 4u, 8u}) // outcomes of which the player knows
    {
        if (result.mOutcome == silent)
        {
            return;
        }
    }
    const bool isCompleted = result.mKind != 0;
    CloseAllMenuPages(true);
    OpenMenuPage(isCompleted ? kCompletePage : kFailurePage);
}

void StartResultPages()
{
    gFlowHooks.mIsShowingResults = IsShowingResults;
    RegisterResultStatistics();
}
}
