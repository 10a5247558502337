#include "data/pages/page_builder.h"
#include "resources/data_names.h"

namespace Kovra
{
/// The player has died, and the picture has gone black.
void AddGameOverPage(DataSet &data)
{
    PageBuilder page(Names::kGameOverPage);
    page.GetPage().mPageFlags |= kPauseGame;
    Group &body = page.GetBody();
    AddImage(body, Look::kWholeScreen, {0, 0, 0, 1});
    AddHeading(body, "GameOver.Heading");
    AddMenu(body,
            {{"GameOver.TryAgain", "Dravik2.Checkpoint.Load"},
             {"GameOver.Restart", "Core.Restart"},
             {"Pause.Leave", "Core.Quit"}});
    page.AddHints(false);
    page.Write(data, Names::kLevelPagesFile);
}

void AddMissionCompletePage(DataSet &data)
{
    PageBuilder page(Names::kMissionCompletePage);
    page.ShowBackdrop();
    page.GetPage().mPageFlags |= kPauseGame;
    AddHeading(page.GetBody(), "MissionComplete.Heading");
    AddMenu(page.GetBody(), {{"Pause.Leave", "Core.Quit"}, {"MissionComplete.Again", "Core.Restart"}});
    AddText(page.GetBody(), MakePlace(Look::kMargin, Look::kMenuTop + 170, 900, 40), "MissionComplete.Text", 0.8f);
    page.AddHints(false);
    page.Write(data, Names::kLevelPagesFile);
}
}
