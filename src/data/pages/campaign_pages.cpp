// Pages for playing alone: the campaign and its missions.

#include "data/pages/option_list.h"
#include "gui/widgets/numeric.h"
#include "resources/data_names.h"

namespace Kovra
{
#define CAMPAIGN(name) "Frontend.SinglePlayer.Campaign." name
#define MISSIONS(name) "Frontend.SinglePlayer.MissionSelect." name

/// `number`: the command's argument.
static void AddFact(GUIObject &parent, const Rect &place, const char *key, const char *command, u32 number)
{
    constexpr f32 kValue = 130;
    const Vector2 size = GetRectSize(place);
    Group &line = AddObject<Group>(parent, place);
    AddText(line, MakePlace(0, 0, size.x - kValue, size.y), key, Look::kHintSize);
    TextElement &value =
        AddText(line, MakePlace(size.x - kValue, 0, kValue, size.y), nullptr, 0.66f, Look::kBright, kTextRight);
    FillFrom(value, command);
    value.GetOrCreateCommands().mPopulateNumber = number;
}

static void AddCampaignPage(DataSet &data)
{
    constexpr f32 kLeft = 776, kTop = Look::kMenuTop - 4, kWidth = 380, kHeight = 42, kBorder = 20;
    PageBuilder page(Names::kCampaignPage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, CAMPAIGN("OnInit"));
    SetBindingName(page.GetPage().mUpdateCommand, CAMPAIGN("OnUpdate"));
    SetBindingName(page.GetPage().mDeinitCommand, CAMPAIGN("OnDeInit"));
    Group &body = page.GetBody();
    AddHeading(body, "Main.Play");
    const auto lines = AddMenu(body,
                               {{"Campaign.New", "FrontEnd.SinglePlayer.Campaign.OnNewGamePressed"},
                                {"Campaign.Missions", "FrontEnd.SinglePlayer.Campaign.OnMissionSelectPressed"},
                                {.mKey = "Campaign.Challenge", .mPage = Names::kChallengePage},
                                {.mKey = "Options.Back", .mIsBack = true, .mGoesBack = true}});
    for (u32 i = 0; i < 2; ++i)
    {
        static_cast<Button *>(lines[i])->mButtonFlags = 0; // the commands open the next page
    }
    AddImage(body,
             MakePlace(kLeft - kBorder, kTop - kBorder, kWidth + 2 * kBorder, 3 * kHeight + 2 * kBorder),
             Look::kPanel);
    AddFact(body, MakePlace(kLeft, kTop, kWidth, kHeight), "Mission.Bottles", CAMPAIGN("PopulateBottlesFound"), 0);
    AddFact(body, MakePlace(kLeft, kTop + kHeight, kWidth, kHeight), "Mission.Gold", CAMPAIGN("PopulateGoldFound"), 0);
    AddFact(
        body, MakePlace(kLeft, kTop + 2 * kHeight, kWidth, kHeight), "Stat.1075", CAMPAIGN("PopulatePlayedTime"), 0);
    page.AddHints(true);
    page.Write(data, Names::kFrontEndPagesFile);
}

/// Adds a card for each mission, side by side.
static void AddCards(GUIObject &parent)
{
    constexpr Vector2 kCard = {304, 171};
    constexpr f32 kName = 44, kFrame = 3, kGap = 12, kTop = 390;
    const f32 height = kCard.y + kName + 2 * kFrame;
    ListBox &list = AddObject<ListBox>(parent, MakePlace(Look::kMargin, kTop, 1088, height), "Cards");
    list.mDirection = {1, 0};
    list.mEntrySpacing = kGap;
    list.mEntryCapacity = 5;
    list.mSelectionTarget.SetBindingName(MISSIONS("Row"));
    BindInput(list, kInputAccept, MISSIONS("Choose"));
    ListBoxEntry &card = list.GetTemplate(0);
    card.SetDesignRect({{}, {kCard.x + 2 * kFrame, height}});
    AddImage(card, {{}, {kCard.x + 2 * kFrame, height}}, WithAlpha(Look::kMuted, 0.25f))
        .AddProperty(kStateHighlighted, GUIPropertyType::Colour)
        ->SetVector4(Look::kAccent);
    const ImageElement &picture = AddImage(card, MakePlace(kFrame, kFrame, kCard.x, kCard.y), Look::kWhite);
    list.mContentCommands.SetCommand(picture.GetId(), MISSIONS("PopulatePicture"));
    AddImage(card, MakePlace(kFrame, kFrame + kCard.y, kCard.x, kName), Look::kNight);
    TextElement &name = AddText(
        card, MakePlace(kFrame, kFrame + kCard.y, kCard.x, kName), nullptr, Look::kBodySize, Look::kMuted, kTextCentre);
    name.AddProperty(kStateHighlighted, GUIPropertyType::Colour)->SetVector4(Look::kBright);
    list.mContentCommands.SetCommand(name.GetId(), MISSIONS("PopulateName"));
    const Rect whole = MakePlace(kFrame, kFrame, kCard.x, kCard.y);
    const u32 locks[] = {
        AddImage(card, whole, WithAlpha(Look::kNight, 0.8f)).GetId(),
        AddText(card, whole, "Mission.Locked", Look::kHintSize, Look::kBright, kTextCentre).GetId(),
    };
    for (const u32 lock : locks)
    {
        list.mVisibilityCommands.SetCommand(lock, MISSIONS("IsLocked"));
    }
    PreferFocus(list);
}

static void AddMissionsPage(DataSet &data)
{
    constexpr f32 kTop = 172, kLeft = 776, kWidth = 380, kHeight = 40, kBorder = 20;
    PageBuilder page(Names::kMissionsPage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, MISSIONS("OnInit"));
    SetBindingName(page.GetPage().mUpdateCommand, MISSIONS("OnUpdate"));
    SetBindingName(page.GetPage().mDeinitCommand, MISSIONS("OnDeInit"));
    Group &body = page.GetBody();
    AddHeading(body, "Campaign.Missions", 150);
    const auto addLine = [&](const Rect &place, u32 number, f32 size, const Vector4 &colour)
    {
        TextElement &text = AddText(body, place, nullptr, size, colour);
        FillFrom(text, MISSIONS("PopulateDetail"));
        text.GetOrCreateCommands().mPopulateNumber = number;
        return &text;
    };
    addLine(MakePlace(Look::kMargin, kTop, 620, 56), 0, 1.1f, Look::kAccent);
    addLine(MakePlace(Look::kMargin, kTop + 60, 620, 110), 1, Look::kBodySize, Look::kBright)->mTextFlags &=
        ~u32(kTextMiddle);
    AddImage(body,
             MakePlace(kLeft - kBorder, kTop - kBorder, kWidth + 2 * kBorder, 3 * kHeight + 2 * kBorder),
             Look::kPanel);
    u32 number = 2;
    f32 y = kTop;
    for (const char *key : {"Mission.Bottles", "Mission.Gold", "Mission.BestScore"})
    {
        AddFact(body, MakePlace(kLeft, y, kWidth, kHeight), key, MISSIONS("PopulateDetail"), number++);
        y += kHeight;
    }
    AddCards(body);
    page.AddHints(true, {{"Hint.Watch", kInputX, MISSIONS("Watch"), MISSIONS("HasFilm")}});
    page.Write(data, Names::kFrontEndPagesFile);
}

static void AddChallengePage(DataSet &data)
{
#define CHALLENGE(name) "Frontend.SinglePlayer.Challenge." name
    constexpr f32 kTop = 170;
    PageBuilder page(Names::kChallengePage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, CHALLENGE("OnInit"));
    SetBindingName(page.GetPage().mUpdateCommand, CHALLENGE("OnUpdate"));
    SetBindingName(page.GetPage().mDeinitCommand, CHALLENGE("OnDeInit"));
    AddHeading(page.GetBody(), "Campaign.Challenge", kTop - 20);
    OptionList list(page.GetBody(), kTop);
    const auto addLine = [&list](const char *number, const char *key, const char *variable, const char *command)
    {
        const Numeric &line = list.AddLevel(key, variable, command);
        for (const u32 arrow : {line.mDecreaseChildId, line.mIncreaseChildId})
        {
            ShowWhenAnswered(*line.FindChildById(arrow), CHALLENGE("HasChoice"), number, "1");
        }
    };
    addLine("0", "Challenge.Mission", CHALLENGE("MapIndex"), CHALLENGE("PopulateMapList"));
    addLine("1", "Challenge.Kind", CHALLENGE("GameTypeIndex"), CHALLENGE("PopulateGameTypeList"));
    list.AddAction({.mKey = "Challenge.Start", .mCommand = CHALLENGE("OnStartPressed")});
    list.AddAction({.mKey = "Options.Back", .mIsBack = true, .mGoesBack = true});
    list.Link();
    page.AddHints(true);
    page.Write(data, Names::kFrontEndPagesFile);
#undef CHALLENGE
}
#undef CAMPAIGN
#undef MISSIONS

void AddCampaignPages(DataSet &data)
{
    AddCampaignPage(data);
    AddMissionsPage(data);
    AddChallengePage(data);
}
}
