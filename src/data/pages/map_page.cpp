// The level's map beside the list of objectives. It is shown over the running game while the player holds the key, so
// nothing on it takes input.

#include "data/data_set.h"
#include "data/pages/hud_look.h"
#include "data/pages/level_map.h"
#include "data/pages/page_builder.h"
#include "gui/elements/custom_element.h"
#include "gui/elements/text_style.h"
#include "resources/data_names.h"

namespace Kovra
{
void AddLevelMap(GUIObject &parent, const Rect &place, const char *command)
{
    CustomElement &map = AddObject<CustomElement>(parent, place, "Area");
    SetBindingName(map.mDrawCommand, command);
    AddImage(map, {{}, GetRectSize(place)}, Look::kWhite);
    AddImage(map, MakePlace(0, 0, 26, 26), Look::kWhite, HUDLook::kPlayerSign);
    AddImage(map, MakePlace(0, 0, 26, 26), Look::kAccent, HUDLook::kPlaceSign);
    AddImage(map, MakePlace(0, 0, 26, 26), Look::kAccent, HUDLook::kPlaceSign);
    AddImage(map, MakePlace(0, 0, 18, 18), HUDLook::kSoft, HUDLook::kPlayerSign);
    AddImage(map, MakePlace(0, 0, 18, 18), HUDLook::kEmber, HUDLook::kMark);
    TextStyle &name =
        AddText(map, MakePlace(0, 0, 160, 24), nullptr, 0.5f, HUDLook::kSoft, kTextCentre).GetOrCreateStyle();
    name.mGlow = true;
    name.mGlowSoftness = {0.05f, 0.48f};
    name.mGlowColour = {0, 0, 0, 1};
    AddImage(map, MakePlace(0, 0, 22, 22), HUDLook::kSoft, HUDLook::kPlaceSign);
    AddImage(map, MakePlace(0, 0, 22, 22), HUDLook::kEmber, HUDLook::kPlaceSign);
}

/// Adds one line for each state, of which one is visible.
static void AddObjectiveLine(GUIObject &parent, f32 y, const char *place, u32 number)
{
    constexpr f32 kLeft = 820, kWidth = 400, kHeight = 86;
    constexpr struct
    {
        const char *mCommand;
        Vector4 mColour;
        bool mIsToBeDone;
    } kStates[] = {{"Frontend.MapAndObjectives.IsToBeDone", Look::kWhite, true},
                   {"Frontend.MapAndObjectives.IsDone", Look::kMuted, false}};
    for (const auto &state : kStates)
    {
        Group &line = AddObject<Group>(parent, MakePlace(kLeft, y, kWidth, kHeight));
        ShowWhenAnswered(line, state.mCommand, place, "1");
        AddImage(line,
                 MakePlace(0, kHeight / 2 - 7, 14, 14),
                 state.mIsToBeDone ? Look::kAccent : Look::kMuted,
                 Look::kDiamondTexture);
        TextElement &text = AddText(line, MakePlace(28, 0, kWidth - 28, kHeight), nullptr, 0.6f, state.mColour);
        FillFrom(text, "Frontend.MapAndObjectives.Objective");
        text.GetOrCreateCommands().mPopulateNumber = number;
    }
}

void AddMapPage(DataSet &data)
{
    constexpr f32 kTop = 90, kSize = 540;
    PageBuilder page(Names::kMapPage);
    page.GetPage().mPageFlags = kFillScreen;
    page.GetPage().mPriority = 60;
    SetBindingName(page.GetPage().mUpdateCommand, "Frontend.MapAndObjectives.OnUpdate");
    SetBindingName(page.GetPage().mDeinitCommand, "Frontend.MapAndObjectives.OnDeInit");
    Group &body = page.GetBody();
    AddImage(body, Look::kWholeScreen, {Look::kNight.x, Look::kNight.y, Look::kNight.z, 0.82f});

    AddLevelMap(body, MakePlace(Look::kMargin, kTop, kSize * 1.2f, kSize), "Frontend.MapAndObjectives.RenderMap");
    AddText(body, MakePlace(820, kTop, 400, 50), "Map.Heading", 1, Look::kBright);
    constexpr const char *kPlaces[] = {"0", "1", "2", "3", "4", "5"};
    f32 y = kTop + 64;
    for (u32 number = 0; number < 6; ++number)
    {
        AddObjectiveLine(body, y, kPlaces[number], number);
        y += 88;
    }
    page.Write(data, Names::kLevelPagesFile);
}
}
