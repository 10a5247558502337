#include "data/pages/key_list.h"
#include "data/pages/page_builder.h"
#include "resources/data_names.h"

namespace Kovra
{
void AddPausePage(DataSet &data)
{
    constexpr char kResume[] = "Frontend.InGame.Pause.OnBackRequest";
    PageBuilder page(Names::kPausePage);
    page.ShowBackdrop(); // the world isn't drawn behind this page
    SetBindingName(page.GetPage().mUpdateCommand, "Frontend.InGame.Pause.OnUpdate");
    Group &body = page.GetBody();
    AddHeading(body, "Pause.Heading");
    AddMenu(body,
            {{.mKey = "Pause.Resume", .mCommand = kResume, .mIsBack = true},
             {"Pause.Restart", "Core.OnRestartPressed"},
             {.mKey = "Pause.Options", .mPage = Names::kOptionsPage},
             {"Pause.Leave", "Core.OnQuitPressed"},
             {"Pause.Quit", "Core.OnQuitApplicationPressed"}});
    AddKeyList(body, 776, 138);
    AddHotKey(body, kInputStart, kResume);
    page.AddHints(true);
    page.Write(data, Names::kLevelPagesFile);
}
}
