#include "frontend/screens/level_pages.h"

#include "core/text/name_hash.h"
#include "gui/core/open_pages.h"
#include "resources/data_names.h"

#include <initializer_list>

namespace Kovra
{
static constexpr NameHash kPages[16] = {
    HashName(Names::kHUDPage),
    0,
    HashName(Names::kScopePage),
    HashName(Names::kPausePage),
    HashName(Names::kMapPage),
    HashName("Overlay"),
    HashName(Names::kBinocularsPage),
    HashName("TagMarkers"),
    HashName("ObjectiveMarkers"),
    HashName("MatchOverlay"),
    HashName(Names::kLevelLoadingPage),
    HashName(Names::kLevelChangePage),
    HashName("Movie"),
    0,
    0,
    HashName(Names::kMissionCompletePage),
};

NameHash GetLevelPage(u32 index)
{
    return index < sizeof(kPages) / sizeof(kPages[0]) ? kPages[index] : 0;
}

void CloseLevelPages()
{
    for (const u32 page : {kPageOverlay, kPageMatchOverlay, kPageLoadout})
    {
        CloseMenuPage(GetLevelPage(page), true);
    }
    CloseMenuPage(HashName(Names::kLoadoutPage), true);
}
}
