// Pages to choose the difficulty. Each exists twice: a new game begins with the choice, while in the options it takes
// effect at once.

#include "data/pages/option_list.h"
#include "gui/widgets/numeric.h"
#include "resources/data_names.h"

#include <string>

namespace Kovra
{
#define DIFFICULTY(name) "Frontend.SinglePlayer.Difficulty." name

static void Begin(PageBuilder &page, f32 firstLine)
{
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mUpdateCommand, DIFFICULTY("OnUpdate"));
    SetBindingName(page.GetPage().mDeinitCommand, DIFFICULTY("OnDeInit"));
    AddHeading(page.GetBody(), "Main.Difficulty", firstLine - 30);
}

/// The number of players that enemies are scaled for. In co-op the host sets it for the lobby.
static void AddPlayers(OptionList &list)
{
    Numeric &players =
        list.AddLevel("Mix.Players", "Profile.SP.NumPlayerOverride", DIFFICULTY("PopulateNumPlayerOverrideList"));
    players.mNumericFlags |= Numeric::StopsAtEnds;
    ShowWhen(players, "Dravik2.Settings.IsSinglePlayer", "1");
}

static void AddPresetsPage(DataSet &data, const char *name, const char *mixPage, const char *file, bool startsGame)
{
    constexpr f32 kNoteHeight = 34, kFirstLine = Look::kMenuTop - 160;
    PageBuilder page(name);
    Begin(page, kFirstLine);
    SetBindingName(page.GetPage().mInitCommand, DIFFICULTY("OnInit"));
    if (!startsGame)
    {
        SetBindingName(page.GetPage().mDeinitCommand, DIFFICULTY("KeepNumPlayerOverride"));
    }
    Group &body = page.GetBody();
    std::vector<GUIWidget *> lines;
    f32 y = kFirstLine;
    const auto add = [&](const MenuItem &item) -> Button &
    {
        Button &button = AddButton(body, MakePlace(Look::kMargin - 30, y, 440, Look::kRowHeight), item);
        lines.push_back(&button);
        y += Look::kRowHeight;
        return button;
    };
    const auto addNote = [&](const std::string &key)
    {
        AddText(body, MakePlace(Look::kMargin, y - 8, 640, kNoteHeight), (key + ".Note").c_str(), Look::kHintSize);
        y += kNoteHeight;
    };
    for (const char *preset : {"easy", "medium", "hard"})
    {
        const std::string key = std::string(Names::kDifficultyPage) + '.' + preset;
        Button &button = add({.mKey = key.c_str(),
                              .mCommand = DIFFICULTY("SetDifficulty"),
                              .mArgument = preset,
                              .mGoesBack = !startsGame});
        if (startsGame)
        {
            BindInput(button, kInputAccept, DIFFICULTY("OnDifficultyPressed"));
        }
        addNote(key);
    }
    add({.mKey = "Difficulty.own", .mPage = mixPage});
    addNote("Difficulty.own");
    OptionList list(body, y);
    AddPlayers(list);
    list.AddAction({.mKey = "Options.Back", .mIsBack = true, .mGoesBack = true});
    PreferFocus(*lines[1]);
    list.Link(lines);
    page.AddHints(true);
    page.Write(data, file);
}

static void AddMixPage(DataSet &data, const char *name, const char *file, bool startsGame)
{
    constexpr f32 kFirstLine = Look::kMenuTop - 110;
    PageBuilder page(name);
    Begin(page, kFirstLine);
    SetBindingName(page.GetPage().mInitCommand, DIFFICULTY("OnCustomDiffInit"));
    OptionList list(page.GetBody(), kFirstLine);
    list.AddChoiceOf(3, "Mix.Enemies", DIFFICULTY("PopulateAIDiffList"));
    list.AddChoiceOf(3, "Mix.Bullets", DIFFICULTY("PopulateWeaponDiffList"));
    list.AddChoiceOf(3, "Mix.Signs", DIFFICULTY("PopulateTacticalDiffList"));
    AddPlayers(list);
    Button &take = list.AddAction({.mKey = startsGame ? "Mix.Start" : "Mix.Take",
                                   .mCommand = DIFFICULTY("OnCustomDiffPressed"),
                                   .mGoesBack = !startsGame});
    if (startsGame)
    {
        BindInput(take, kInputAccept, DIFFICULTY("OnDifficultyPressed"));
    }
    list.AddAction({.mKey = "Options.Back", .mIsBack = true, .mGoesBack = true});
    list.Link();
    page.AddHints(true);
    page.Write(data, file);
}
#undef DIFFICULTY

void AddDifficultyPages(DataSet &data)
{
    AddPresetsPage(data, Names::kDifficultyPage, Names::kDifficultyMixPage, Names::kOptionsPagesFile, false);
    AddMixPage(data, Names::kDifficultyMixPage, Names::kOptionsPagesFile, false);
    AddPresetsPage(data, Names::kStartDifficultyPage, Names::kStartMixPage, Names::kFrontEndPagesFile, true);
    AddMixPage(data, Names::kStartMixPage, Names::kFrontEndPagesFile, true);
}
}
