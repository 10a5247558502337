// The HUD's pages. They show only what the player needs at the moment: health when it isn't full, the weapon for a
// while after use, the reticule while aiming.

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/pages/hud_look.h"
#include "data/pages/page_builder.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/hud_tuning.h"
#include "game/moves/player/tagging.h"
#include "gui/elements/custom_element.h"
#include "gui/elements/text_style.h"
#include "resources/data_names.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <string>
#include <utility>

namespace Kovra
{
using namespace HUDLook;

static constexpr f32 kLeft = 64;
static constexpr f32 kRight = Look::kPageSize.x - kLeft;
static constexpr Vector2 kMiddle = Look::kPageSize * 0.5f;

static void ShowWhile(GUIObject &object, const char *variable, GUICompare compare, const char *value)
{
    ShowWhen(object, variable, value);
    object.mVisibilityConditions.mConditions[object.mVisibilityConditions.mConditions.GetCount() - 1].mCompare =
        compare;
}

/// Changes the colour while the variable is at most `value`, or meets another comparison. The last match counts.
static void ColourUpTo(GUIObject &object, const char *variable, const char *value, const Vector4 &colour,
                       GUICompare compare = GUICompare::LessOrEqual)
{
    GUIProperty *property = object.AddProperty(kAllWidgetStates, GUIPropertyType::Colour);
    property->SetVector4(colour);
    GUICondition condition;
    condition.mVariable.SetBindingName(variable);
    condition.mCompare = compare;
    condition.mCompareText.AssignText(value);
    property->mConditions.mConditions.GrowAndAppend(std::move(condition));
}

/// Makes the object flash whenever the variable becomes true.
static void FlashWhen(GUIObject &object, const char *variable)
{
    GUICondition hasChanged;
    hasChanged.mVariable.SetBindingName(variable);
    hasChanged.mCompareText.AssignText("1");
    Animate(object, kFlash);
    object.mAnimationRefs[object.mAnimationRefs.GetCount() - 1].mConditions.mConditions.GrowAndAppend(
        std::move(hasChanged));
}

static void AddDarkRim(TextElement &text)
{
    TextStyle &style = text.GetOrCreateStyle();
    style.mGlow = true;
    style.mGlowSoftness = {0.05f, 0.48f};
    style.mGlowColour = {0, 0, 0, 1};
}

static TextElement &AddSign(GUIObject &parent, const Rect &place, const char *command, f32 size,
                            const Vector4 &colour = Look::kWhite, u32 flags = 0, u32 number = 0)
{
    TextElement &text = AddText(parent, place, nullptr, size, colour, flags);
    if (command)
    {
        FillFrom(text, command);
        text.GetOrCreateCommands().mPopulateNumber = number;
    }
    AddDarkRim(text);
    return text;
}

static Group &AddGroup(GUIObject &parent, const char *name, const char *animation = kFade)
{
    Group &group = AddObject<Group>(parent, {{}, Look::kPageSize}, name);
    Animate(group, animation);
    return group;
}

/// A dark background for texts that must be readable in front of bright walls.
static void AddGround(GUIObject &parent, const Rect &place)
{
    AddImage(parent, place, {0, 0, 0, 0.5f}, kGround);
}

/// Subtitles, with room for two lines.
static void AddSubtitle(GUIObject &parent, f32 y)
{
    constexpr char kCommand[] = "Dravik2.HUD.SubtitlesPopFn";
    constexpr f32 kHeight = 64, kWidth = 760;
    Group &group = AddGroup(parent, "Subtitle");
    ShowWhenAnswered(group, kCommand, nullptr, "1");
    ShowWhen(group, "Frontend.Options.Game.Subtitles", "1");
    AddGround(group, MakeCentredPlace(y - 8, 2 * kWidth, kHeight + 16));
    AddSign(group, MakeCentredPlace(y, kWidth, kHeight), kCommand, 0.78f, Look::kWhite, kTextCentre);
}

/// The score of the last good shot, or progress towards an achievement.
static void AddScores(GUIObject &parent, f32 y)
{
    constexpr f32 kScoreHeight = 30, kLineHeight = 26;
    const auto add = [&](GUIObject &group, const char *score, const char *line)
    {
        AddSign(group, MakeCentredPlace(y, 420, kScoreHeight), score, 0.7f, Look::kAccent, kTextCentre);
        AddSign(group, MakeCentredPlace(y + kScoreHeight, 420, kLineHeight), line, 0.56f, Look::kWhite, kTextCentre);
    };
    Group &shot = AddGroup(parent, "ShotScore");
    ShowWhen(shot, "DV2.HUD.DisplayShotScore", "1");
    add(shot, "DV2.HUD.RenderShotScore", "DV2.HUD.RenderShotScoreString");
    Group &reward = AddGroup(parent, "Reward");
    ShowWhenAnswered(reward, "DV2.HUD.RenderRewardPopup", nullptr, "1");
    add(reward, "DV2.HUD.PopulateRewardPopupProgress", "DV2.HUD.PopulateRewardPopupName");
}

/// A thin bar in a dark frame. The animation shortens it.
static ImageElement &AddBar(GUIObject &parent, const Rect &place, const char *animation)
{
    const Vector2 rim = {1.5f, 1.5f};
    AddImage(parent, {place.mMin - rim, place.mMax + rim}, {0, 0, 0, 0.45f});
    ImageElement &bar = AddImage(parent, place, Look::kWhite);
    Animate(bar, animation);
    return bar;
}

static ImageElement &AddCentred(GUIObject &parent, const Vector2 &middle, const Vector2 &size, const char *texture,
                                const Vector4 &colour = Look::kWhite)
{
    return AddImage(parent, {middle - size * 0.5f, middle + size * 0.5f}, colour, texture);
}

/// A page that takes no input and stays below all menus.
static void SetUpHUDPage(PageBuilder &page, i32 priority)
{
    page.GetPage().mPageFlags = kFillScreen;
    page.GetPage().mPriority = priority;
    page.GetPage().mAnimationRefs.ClearBuffer();
}

static void AddHealth(GUIObject &parent)
{
    constexpr char kHealth[] = "DV2.HUD.RemainingHealth";
    constexpr f32 kY = 652;
    Group &group = AddGroup(parent, "Health");
    ShowWhile(group, kHealth, GUICompare::Less, "1");
    ImageElement &sign = AddCentred(group, {kLeft + 7, kY}, {14, 14}, Look::kDiamondTexture, Look::kAccent);
    ImageElement &bar = AddBar(group, MakePlace(kLeft + 24, kY - 2.5f, 200, 5), kHealthWidth);
    for (ImageElement *image : {&sign, &bar})
    {
        ColourUpTo(*image, kHealth, "0.35", kEmber);
    }
}

/// The heart's sign and rate, which tell the player when he can shoot steadily.
static void AddHeart(GUIObject &parent, const Vector2 &corner)
{
    constexpr f32 kSize = 22;
    ImageElement &heart = AddImage(parent, MakePlace(corner.x, corner.y, kSize, kSize), Look::kWhite, kHeart);
    Animate(heart, kHeartBeat);
    ShowWhen(heart, "DV2.HUD.HeartBeatOn", "1");
    AddSign(parent, MakePlace(corner.x + kSize + 8, corner.y - 4, 60, 30), "Dravik2.CMD.HeartRate", 0.6f);
    // Without the unit it would look like his health.
    AddSign(parent, MakePlace(corner.x + kSize + 41, corner.y - 2, 60, 28), nullptr, 0.46f, kSoft)
        .SetTextKey(HashName(Names::kMenuTexts), HashName("Heart.Unit"));
}

static void AddWeapon(GUIObject &parent)
{
    constexpr char kClip[] = "DV2.HUD.RemainingAmmoInClipVar";
    constexpr f32 kY = 641;
    constexpr f32 kLine = kRight - 58;
    Group &group = AddGroup(parent, "Weapon");
    ShowWhen(group, "DV2.HUD.DisplayWeaponsAndAmmo", "1");
    AddSign(group, MakePlace(kRight - 330, 584, 330, 30), "DV2.HUD.WeaponName", 0.56f, kSoft, kTextRight);
    TextElement &clip = AddSign(
        group, MakePlace(kLine - 152, kY - 32, 140, 64), "DV2.HUD.RemainingAmmoInClip", 1.5f, Look::kWhite, kTextRight);
    ColourUpTo(clip, kClip, "2", Look::kAccent);
    ColourUpTo(clip, kClip, "0", kEmber);
    Group &reserve = AddObject<Group>(group, {{}, Look::kPageSize});
    ShowWhile(reserve, "DV2.HUD.RemainingAmmoVar", GUICompare::Less, std::to_string(kUnlimitedRounds).c_str());
    AddImage(reserve, MakePlace(kLine - 0.75f, kY - 16, 1.5f, 32), Look::kAccent);
    AddSign(reserve, MakePlace(kLine + 4, kY - 18, 54, 36), "DV2.HUD.RemainingAmmo", 0.74f, kSoft, kTextRight);
}

/// The selected grenade, mine or other item, as long as some are left.
static void AddItem(GUIObject &parent)
{
    constexpr f32 kY = 552;
    constexpr f32 kCount = 34, kPicture = 32;
    Group &group = AddGroup(parent, "Item");
    ShowWhile(group, "DV2.HUD.RemainingItemCount", GUICompare::Greater, "0");
    ShowWhen(group, "DV2.HUD.DisplayWeaponsAndAmmo", "1");
    AddSign(
        group, MakePlace(kRight - 330, kY, 324 - kCount - kPicture, 30), "DV2.HUD.ItemName", 0.5f, kSoft, kTextRight);
    ImageElement &picture =
        AddImage(group, MakePlace(kRight - kCount - kPicture, kY - 1, kPicture, kPicture), Look::kWhite, kDot);
    FillFrom(picture, "DV2.HUD.ItemImage");
    AddSign(group,
            MakePlace(kRight - kCount, kY - 3, kCount, 34),
            "DV2.HUD.RemainingItems",
            0.7f,
            Look::kWhite,
            kTextRight);
}

/// The weapons to choose from, above the current one.
static void AddWheel(GUIObject &parent)
{
    constexpr f32 kLowest = 504, kHeight = 46, kWidth = 140;
    constexpr char kState[] = "DV2.HUD.WeaponSlotState";
    constexpr const char *kSlots[] = {"0", "1", "2", "3"};
    Group &group = AddGroup(parent, "Wheel");
    ShowWhen(group, "DV2.HUD.DisplayPetalGraph", "1");
    for (u32 slot = 0; slot < std::size(kSlots); ++slot)
    {
        const f32 y = kLowest - kHeight * static_cast<f32>(slot);
        const auto addPicture = [&](GUIObject &row, const Vector4 &colour)
        {
            ImageElement &image = AddImage(row, MakePlace(kRight - kWidth, y, kWidth, kWidth * 80 / 256), colour, kDot);
            FillFrom(image, "DV2.HUD.RenderWeaponInSlot");
            image.GetOrCreateCommands().mPopulateNumber = slot;
        };
        Group &other = AddObject<Group>(group, {{}, Look::kPageSize});
        ShowWhenAnswered(other, kState, kSlots[slot], "1");
        addPicture(other, {1, 1, 1, 0.6f});
        Group &chosen = AddObject<Group>(group, {{}, Look::kPageSize});
        ShowWhenAnswered(chosen, kState, kSlots[slot], "2");
        addPicture(chosen, Look::kWhite);
        AddCentred(chosen, {kRight + 16, y + kWidth * 40 / 256}, {12, 12}, Look::kDiamondTexture, Look::kAccent);
    }
}

/// How loud the player is, up to the mark at which an unsuspecting enemy hears him. It replaces the heart.
static void AddNoise(GUIObject &parent)
{
    constexpr f32 kY = 622, kBar = kLeft + 24;
    Group &group = AddGroup(parent, "Noise");
    ShowWhen(group, "DV2.HUD.AllowNoise", "0");
    ShowWhen(group, "Dravik2.HUD.IsAiming", "0");
    AddCentred(group, {kLeft + 7, kY}, {22, 22}, kSound);
    AddImage(group, MakePlace(kBar - 1.5f, kY - 3.5f, kNoiseBar + 3, 7), {0, 0, 0, 0.45f});
    for (const bool isHeard : {false, true})
    {
        Group &state = AddObject<Group>(group, {{}, Look::kPageSize});
        ShowWhen(state, "DV2.HUD.NoiseLevelBreached", isHeard ? "1" : "0");
        ImageElement &bar = AddImage(state, MakePlace(kBar, kY - 2, kNoiseBar, 4), isHeard ? kEmber : Look::kWhite);
        Animate(bar, kNoiseWidth);
    }
    Animate(AddCentred(group, {kBar, kY}, {5, 17}, kTick, Look::kAccent), kNoiseLimit);
}

/// In cover he can leave it, aim over it, vault it and take something.
static constexpr i32 kMostActionPrompts = 4;

static void AddPrompts(GUIObject &parent, u32 rows)
{
    constexpr f32 kHeight = 34;
    for (u32 row = 0; row < rows; ++row)
    {
        const f32 y = 652 - kHeight / 2 - static_cast<f32>(row) * kHeight;
        AddSign(parent,
                MakeCentredPlace(y, 440, kHeight),
                "Dravik2.HUDPrompt.RenderActionPrompt",
                0.7f,
                Look::kWhite,
                kTextCentre,
                row);
    }
}

static void AddReticule(GUIObject &parent)
{
    constexpr f32 kGap = 9; // gap without any spread
    Group &group = AddGroup(parent, "Reticule");
    ShowWhen(group, "Dravik2.HUD.ShowAimReticule", "1");
    AddCentred(group, kMiddle, {6, 6}, kDot);
    constexpr Vector2 kWays[] = {{0, -1}, {0, 1}, {-1, 0}, {1, 0}};
    for (u32 i = 0; i < 4; ++i)
    {
        const bool isUpright = kWays[i].y != 0;
        const Vector2 size = isUpright ? Vector2{5, 15} : Vector2{15, 5};
        Animate(AddCentred(group, kMiddle + kWays[i] * kGap, size, isUpright ? kTick : kTickAcross), kSpread[i]);
    }
}

/// The seconds until the grenade in the player's hand goes off.
static void AddFuse(GUIObject &parent)
{
    Group &group = AddGroup(parent, "Fuse");
    ShowWhile(group, "Dravik2.HUD.ShowGrenadeIndicator", GUICompare::Greater, "0");
    AddSign(group, MakePlace(kMiddle.x + 40, kMiddle.y - 20, 40, 40), "DV2.HUD.RenderFuse", 1, kEmber);
}

/// Arcs around the middle of the screen, drawn by a command.
static CustomElement &AddArcs(GUIObject &parent, const char *command, f32 radius,
                              std::initializer_list<std::pair<const char *, Vector4>> stamps)
{
    CustomElement &element = AddObject<CustomElement>(parent, Look::kWholeScreen);
    SetBindingName(element.mDrawCommand, command);
    const f32 size = radius * 2 * 512 / 472; // radius of the arcs in their pictures
    for (const auto &[texture, colour] : stamps)
    {
        AddImage(element, MakePlace(0, 0, size, size), colour, texture);
    }
    return element;
}

static void AddSurroundings(GUIObject &parent, const char *awarenessCommand)
{
    CustomElement &meter = AddArcs(parent, awarenessCommand, 128, {{kEyeArc, Look::kWhite}, {kEyeArc, Look::kAccent}});
    SetBindingName(meter.mUpdateCommand, "DV2.HUD.UpdateAwarenessMeter");
    AddArcs(parent, "DV2.HUD.RenderHitDirections", 150, {{kHitArc, kEmber}});
}

/// Reddens the edges of the screen when the player has little health left.
static void AddHarm(GUIObject &parent)
{
    CustomElement &element = AddObject<CustomElement>(parent, Look::kWholeScreen);
    SetBindingName(element.mDrawCommand, "DV2.HUD.RenderLowHealth");
    AddImage(element, {{}, Look::kPageSize}, MakePaint(0x9C1A08), kVignette);
}

/// The objectives, and the time left for them.
static void AddObjectives(GUIObject &parent)
{
    constexpr char kIsShown[] = "DV2.HUD.CanRenderObjectiveInfo";
    constexpr f32 kTop = 64;
    // The background is as high as the visible lines.
    constexpr const char *kShownLines[][2] = {{"1", "1"}, {"1", "0"}, {"0", "1"}};
    for (const auto &[first, second] : kShownLines)
    {
        const bool areBoth = first == second;
        Group &ground = AddGroup(parent,
                                 areBoth         ? "ObjectiveGround"
                                 : *first == '1' ? "ObjectiveFirstGround"
                                                 : "ObjectiveSecondGround");
        ShowWhenAnswered(ground, kIsShown, "0", first);
        ShowWhenAnswered(ground, kIsShown, "1", second);
        AddGround(ground,
                  MakePlace(kLeft - 340, kTop - 16, areBoth ? 1500 : 1100, (areBoth ? 2 : 1) * kObjectiveLine + 32));
    }
    Group &lines = AddGroup(parent, "Objective", kObjectiveLines);
    for (u32 line = 0; line < 2; ++line)
    {
        const f32 y = kTop + static_cast<f32>(line) * kObjectiveLine;
        Group &row = AddGroup(lines, line == 0 ? "ObjectiveFirst" : "ObjectiveSecond");
        ShowWhenAnswered(row, kIsShown, line == 0 ? "0" : "1", "1");
        AddCentred(row, {kLeft + 7, y + kObjectiveLine / 2}, {12, 12}, Look::kDiamondTexture, Look::kAccent);
        // Long texts wrap.
        TextElement &text = AddSign(row,
                                    MakePlace(kLeft + 24, y, 760, 2 * kObjectiveLine),
                                    "DV2.HUD.RenderObjectiveInfo",
                                    0.78f,
                                    Look::kWhite,
                                    0,
                                    line);
        text.mTextFlags &= ~kTextMiddle;
    }
    // The hint disappears with the first line, because the second then moves up into its place. Players who have asked
    // once don't need it again.
    Group &hint = AddObject<Group>(parent, {{}, Look::kPageSize}, "ObjectiveHint");
    ShowWhen(hint, "DV2.HUD.HasAskedWhatToDo", "0");
    ShowWhenAnswered(hint, kIsShown, "0", "1");
    ShowWhenAnswered(hint, kIsShown, "1", "1");
    AddSign(hint, MakePlace(kLeft + 370, kTop, 500, kObjectiveLine), nullptr, 0.56f)
        .SetTextKey(HashName(Names::kMenuTexts), HashName("Objective.Hint"));
    Group &clock = AddGroup(parent, "ObjectiveClock");
    ShowWhenAnswered(clock, "DV2.HUD.ObjectiveIsTimed", nullptr, "1");
    AddSign(clock, MakeCentredPlace(6, 200, 44), "DV2.HUD.RenderObjectiveTimer", 1, Look::kWhite, kTextCentre);
    constexpr char kReason[] = "DV2.HUD.RenderObjectiveTimerReason"; // what to do about the clock
    Group &reason = AddGroup(parent, "ObjectiveClockReason");
    ShowWhenAnswered(reason, kReason, nullptr, "1");
    ShowWhenAnswered(reason, kIsShown, "0", "0"); // below news there may be two rows of text
    AddGround(reason, MakeCentredPlace(134, 760, 52));
    AddSign(reason, MakeCentredPlace(142, 720, 36), kReason, 0.82f, Look::kWhite, kTextCentre);
}

/// Where signs of people and things may be.
static constexpr Rect kSignArea = {{56, 96}, {Look::kPageSize.x - 56, 470}};

/// Where signs of places may be: between the objectives and the subtitles, and with arrows beside all texts.
static constexpr Rect kPlaceArea = {{28, 236}, {Look::kPageSize.x - 28, 466}};

/// Signs at places to go to. Their command fades them.
static void AddPlaceSigns(GUIObject &parent)
{
    CustomElement &element = AddObject<CustomElement>(parent, kPlaceArea, "PlaceSigns");
    SetBindingName(element.mDrawCommand, "DV2.HUD.RenderObjectiveIndicator");
    AddImage(element, MakePlace(0, 0, 40, 40), Look::kAccent, kPlaceSign);
    AddImage(element, MakePlace(0, 0, 22, 22), Look::kAccent, kPlaceSign);
    AddImage(element, MakePlace(0, 0, 46, 46), Look::kAccent, kPlaceArrow);
    AddSign(element, MakePlace(0, 0, 300, 26), nullptr, 0.56f, Look::kWhite, kTextCentre);
}

/// Signs where the player can get ammo.
static void AddSupplySigns(GUIObject &parent)
{
    CustomElement &element = AddObject<CustomElement>(parent, kPlaceArea);
    SetBindingName(element.mDrawCommand, "DV2.HUD.RenderAmmoIndicators");
    AddImage(element, MakePlace(0, 0, 26, 26), kSoft, kRounds);
}

/// Signs on enemies that the player has marked.
static void AddTagSigns(GUIObject &parent)
{
    CustomElement &element = AddObject<CustomElement>(parent, kSignArea);
    SetBindingName(element.mDrawCommand, "DV2.HUD.RenderTagIndicators");
    AddImage(element, MakePlace(0, 0, 26, 26), kEmber, kMark);
    AddImage(element, MakePlace(0, 0, 26, 26), kEmber, kPlaceArrow);
    AddSign(element, MakePlace(0, 0, 54, 22), nullptr, 0.46f, Look::kWhite, kTextCentre);
    AddImage(element, MakePlace(0, 0, 26, 26), kSoft, kMark);
    AddImage(element, MakePlace(0, 0, 26, 26), kSoft, kPlaceArrow);
}

/// The part that the player carries, and the progress of a search.
static void AddSearch(GUIObject &parent)
{
    const auto addText = [&](GUIObject &group, const Rect &place, const char *key, u32 flags) {
        AddSign(group, place, nullptr, 0.62f, Look::kWhite, flags)
            .SetTextKey(HashName(Names::kMenuTexts), HashName(key));
    };
    Group &search = AddGroup(parent, "Search");
    ShowWhen(search, "DV2.HUD.DisplaySearchProgressBar", "1");
    AddSign(search, MakeCentredPlace(600, 400, 30), "DV2.HUD.ProgressBarText", 0.62f, Look::kWhite, kTextCentre);
    AddBar(search, MakeCentredPlace(636, 240, 6), kSearchWidth);
    Group &part = AddGroup(parent, "Part");
    ShowWhen(part, "DV2.HUD.CarryingPart", "1");
    addText(part, MakePlace(kLeft + 24, 566, 300, 30), "Part.Carried", 0);
    AddCentred(part, {kLeft + 7, 581}, {14, 14}, Look::kDiamondTexture, Look::kAccent);
    Group &warning = AddGroup(parent, "PartWarning");
    ShowWhen(warning, "DV2.HUD.DisplayPlacePartWarningMessage", "1");
    addText(warning, MakeCentredPlace(600, 600, 30), "Part.InTheWay", kTextCentre);
}

/// Time left while the player is down, and the progress of a revival.
static void AddRevival(GUIObject &parent)
{
    Group &down = AddGroup(parent, "Down"); // above the crosshair: subtitles and chat are below
    ShowWhen(down, "DV2.HUD.DisplayBleedoutTimer", "1");
    AddSign(down, MakeCentredPlace(222, 200, 44), "DV2.HUD.RenderBleedoutTimer", 0.9f, kEmber, kTextCentre);
    AddSign(down, MakeCentredPlace(268, 700, 30), "DV2.HUD.RenderBleedoutText", 0.62f, Look::kWhite, kTextCentre);
    Group &revival = AddGroup(parent, "Revival");
    ShowWhen(revival, "DV2.HUD.DisplayResusitationProgress", "1");
    AddBar(revival, MakeCentredPlace(596, 240, 6), kRevivalWidth); // above the prompts
}

/// Hints about what the player can do here, below the objectives. A message hides the level's hint while it shows.
/// Hints that can't wait stand above the reticule.
static void AddAdvice(GUIObject &parent)
{
    constexpr char kMessage[] = "Dravik2.HUDPrompt.RenderInfoPrompt";
    constexpr char kHint[] = "Dravik2.HUDPrompt.RenderTutorialPrompt";
    constexpr char kUrgentHint[] = "Dravik2.HUDPrompt.RenderPriorityTutorialPrompt";
    constexpr f32 kY = 168, kUrgentY = 250, kHeight = 34, kUrgentWidth = 720;
    for (const char *command : {kMessage, kHint})
    {
        Group &group = AddGroup(parent, command);
        ShowWhenAnswered(group, command, command == kHint ? "0" : nullptr, "1");
        if (command == kHint)
        {
            ShowWhen(group, "Dravik2.HUDPrompt.DisplayInfoPrompt", "0");
        }
        AddGround(group, MakePlace(kLeft - 340, kY - 8, 1100, kHeight + 16));
        AddSign(group, MakePlace(kLeft + 24, kY, 640, kHeight), command, 0.7f);
    }
    Group &urgent = AddGroup(parent, "UrgentAdvice");
    ShowWhen(urgent, "Dravik2.HUDPrompt.DisplayPriorityTutorialPrompt", "1");
    ShowWhen(urgent, "DV2.HUD.DisplayBleedoutTimer", "0"); // it has the same place
    AddGround(urgent, MakeCentredPlace(kUrgentY - 8, 2 * kUrgentWidth, kHeight + 16));
    AddSign(urgent, MakeCentredPlace(kUrgentY, kUrgentWidth, kHeight), kUrgentHint, 0.7f, Look::kWhite, kTextCentre);
}

/// Shown when the game has just been saved.
static void AddCheckpointNote(GUIObject &parent)
{
    constexpr f32 kY = 64, kHeight = 30;
    Group &group = AddGroup(parent, "Checkpoint");
    ShowWhenAnswered(group, "Profile.CMD.IsSaving", nullptr, "1");
    AddGround(group, MakePlace(kRight - 340, kY - 8, 680, kHeight + 16));
    const Rect place = MakePlace(kRight - 324, kY, 300, kHeight);
    AddSign(group, place, "Profile.CMD.SavingNote", 0.62f, Look::kWhite, kTextRight);
    Animate(AddCentred(group, {kRight - 8, kY + kHeight / 2}, {14, 14}, Look::kDiamondTexture, Look::kAccent),
            Look::kPulse);
}

/// Position of the news, below the objectives.
static constexpr f32 kNews = 212, kNewsLine = 30;

static Group &AddNews(GUIObject &parent, const char *variable, f32 y, const char *key)
{
    Group &group = AddGroup(parent, key);
    ShowWhen(group, variable, "1");
    AddSign(group, MakePlace(kLeft + 24, y, 600, kNewsLine), nullptr, 0.62f)
        .SetTextKey(HashName(Names::kMenuTexts), HashName(key));
    return group;
}

/// Adds news about a player, whose name the command prints.
static Group &AddNewsOf(GUIObject &parent, const char *variable, f32 y, const char *command, const char *key)
{
    Group &group = AddNews(parent, variable, y + kNewsLine, key);
    AddSign(group, MakePlace(kLeft + 24, y, 600, kNewsLine), command, 0.62f, Look::kAccent);
    return group;
}

/// The next wave, and how many enemies are left.
static void AddWaves(GUIObject &parent)
{
    Group &wave = AddNews(parent, "DV2.HUD.DisplayWaveDescription", kNews, "Wave.Comes");
    AddSign(wave,
            MakePlace(kLeft + 24, kNews + kNewsLine, 100, 48),
            "DV2.HUD.WaveDescription_RenderCount",
            1,
            Look::kAccent);
    AddNews(parent, "DV2.HUD.DisplayRoundStats", kNews, "Wave.IsOver");
    Group &remaining = AddGroup(parent, "WaveEnemies");
    ShowWhen(remaining, "DV2.HUD.DisplayRemainingEnemies", "1");
    AddSign(remaining, MakePlace(kLeft + 24, kNews, 600, kNewsLine), "DV2.HUD.RenderRemainingEnemeies", 0.62f);
}

/// News about friends and opponents.
static void AddOthers(GUIObject &parent)
{
    constexpr char kLeader[] = "DV2.HUD.RenderDMLeaderName", kMate[] = "DV2.HUD.PopulateRevivedNotification";
    constexpr f32 kMates = kNews + 96;
    AddNewsOf(parent, "DV2.HUD.DisplayDMLeaderChanged", kNews, kLeader, "Match.Leads");
    Group &shot = AddNewsOf(parent, "DV2.HUD.DisplayDMShotLeaderChanged", kNews, kLeader, "Match.LongestShot");
    AddSign(shot,
            MakePlace(kLeft + 24, kNews + 2 * kNewsLine, 300, kNewsLine),
            "DV2.HUD.RenderDMShotLeaderDistance",
            0.62f);
    AddNews(parent, "DV2.HUD.AxisHaveTakenTheLead", kNews, "Match.FirstTeam");
    AddNews(parent, "DV2.HUD.AlliesHaveTakenTheLead", kNews, "Match.SecondTeam");
    AddNewsOf(parent, "DV2.HUD.DisplayKOedNotification", kMates, kMate, "Mate.IsDown");
    AddNewsOf(parent, "DV2.HUD.DisplayDiedNotification", kMates, kMate, "Mate.HasDied");
    AddNewsOf(parent, "DV2.HUD.DisplayRevivedNotification", kMates, kMate, "Mate.IsUp");
}

static void AddMatchClock(GUIObject &parent)
{
    constexpr char kIsSuddenDeath[] = "DV2.HUD.IsInSuddenDeathMode";
    constexpr Rect kPlace = MakeCentredPlace(40, 200, 44);
    TextElement &clock = AddSign(parent, kPlace, "DV2.HUD.RenderDeathMatchTimer", 0.8f, Look::kWhite, kTextCentre);
    ColourUpTo(clock, "Dravik2.Multiplayer.DeathMatchTimerNearlyComplete", "1", kEmber, GUICompare::Equal);
    ShowWhenAnswered(clock, kIsSuddenDeath, nullptr, "0");
    Group &group = AddGroup(parent, "SuddenDeath");
    ShowWhenAnswered(group, kIsSuddenDeath, nullptr, "1");
    AddSign(group, kPlace, "DV2.HUD.RenderSuddenDeathTimer", 1, kEmber, kTextCentre);
    AddSign(group, MakeCentredPlace(84, 560, 28), "DV2.HUD.RenderSuddenDeathText", 0.62f, kEmber, kTextCentre);
    constexpr char kWarning[] = "DV2.HUD.RenderSuddenDeathWarning"; // what the level does in sudden death
    Group &warning = AddGroup(group, "SuddenDeathWarning");
    ShowWhenAnswered(warning, kWarning, nullptr, "1");
    AddGround(warning, MakeCentredPlace(120, 760, 44));
    AddSign(warning, MakeCentredPlace(126, 720, 32), kWarning, 0.7f, Look::kWhite, kTextCentre);
    Group &limit = AddGroup(parent, "ScoreLimit");
    constexpr char kLimit[] = "Dravik2.Multiplayer.ScoreLimit";
    ShowWhenAnswered(limit, kLimit, nullptr, "1");
    ShowWhenAnswered(limit, kIsSuddenDeath, nullptr, "0");
    AddSign(limit, MakeCentredPlace(80, 300, 24), kLimit, 0.5f, kSoft, kTextCentre);
}

/// The scores on both sides of the clock. A diamond marks the player's own team.
static void AddMatchScores(GUIObject &parent)
{
    constexpr f32 kMiddleX = Look::kPageSize.x / 2, kY = 40, kWidth = 90, kGap = 64, kHeight = 44;
    constexpr struct
    {
        const char *mPoints, *mIsOwn;
        const Vector4 &mColour;
        f32 mSide;
    } kTeams[] = {{"Dravik2.MP.Team1.GetTeamPoints", "Dravik2.MP.Team1.IsLocalPlayerTeam", kRedTeam, -1},
                  {"Dravik2.MP.Team2.GetTeamPoints", "Dravik2.MP.Team2.IsLocalPlayerTeam", kBlueTeam, 1}};
    Group &teams = AddGroup(parent, "TeamScores");
    ShowWhenAnswered(teams, "Dravik2.Multiplayer.HasTeams", nullptr, "1");
    for (const auto &team : kTeams)
    {
        const f32 x = kMiddleX + team.mSide * (kGap + kWidth / 2);
        AddSign(teams, MakePlace(x - kWidth / 2, kY, kWidth, kHeight), team.mPoints, 1, team.mColour, kTextCentre);
        ImageElement &sign = AddCentred(teams,
                                        {x + team.mSide * (kWidth / 2 + 6), kY + kHeight / 2},
                                        {12, 12},
                                        Look::kDiamondTexture,
                                        team.mColour);
        ShowWhenAnswered(sign, team.mIsOwn, nullptr, "1");
    }
    // Without teams: the player's score, and the best of the others.
    Group &alone = AddGroup(parent, "OwnScore");
    ShowWhenAnswered(alone, "Dravik2.Multiplayer.HasTeams", nullptr, "0");
    ShowWhenAnswered(alone, "Dravik2.Multiplayer.IsMatch", nullptr, "1");
    AddSign(alone,
            MakePlace(kMiddleX - kGap - kWidth, kY, kWidth, kHeight),
            "Dravik2.Multiplayer.TDM.CMD.LocalScore",
            1,
            Look::kAccent,
            kTextCentre);
    AddSign(alone,
            MakePlace(kMiddleX + kGap, kY, kWidth, kHeight),
            "Dravik2.Multiplayer.TDM.CMD.OpposingScore",
            1,
            kSoft,
            kTextCentre);
}

/// Colours a name by team. Without teams all names are red.
static void ColourByTeam(TextElement &name, bool isFriend)
{
    name.mColour = isFriend ? kBlueTeam : kRedTeam;
    GUIProperty *property = name.AddProperty(kAllWidgetStates, GUIPropertyType::Colour);
    property->SetVector4(isFriend ? kRedTeam : kBlueTeam);
    GUICondition isInRedTeam;
    SetBindingName(isInRedTeam.mCommand, "Dravik2.MP.Team1.IsLocalPlayerTeam");
    isInRedTeam.mCompareText.AssignText("1");
    property->mConditions.mConditions.GrowAndAppend(std::move(isInRedTeam));
}

/// The kill feed, newest first.
static void AddKillFeed(GUIObject &parent)
{
    constexpr f32 kTop = 104, kRow = 28, kName = 170, kWeapon = 62, kDistance = 66;
    constexpr f32 kX = kRight - 2 * kName - kWeapon - kDistance;
    for (u32 row = 0; row < 5; ++row)
    {
        const std::string number = std::to_string(row);
        const f32 y = kTop + kRow * static_cast<f32>(row);
        Group &line = AddGroup(parent, ("Kill" + number).c_str());
        ShowWhenAnswered(line, "Dravik2.Chat.GetKilledMessageForDisplay", number.c_str(), "1");
        AddImage(line, MakePlace(kX + 40, y, kRight - kX - 40, kRow - 2), WithAlpha(Look::kNight, 0.4f));
        Group &own = AddGroup(line, ("OwnKill" + number).c_str());
        ShowWhenAnswered(own, "Dravik2.Chat.KilledMessageIsLocalPlayer", number.c_str(), "1");
        AddImage(own, MakePlace(kX + 40, y, kRight - kX - 40, kRow - 2), WithAlpha(Look::kNight, 0.5f));
        const auto addName = [&](f32 x, const char *name, const char *isShown, bool isFriend, u32 flags)
        {
            TextElement &text = AddSign(line, MakePlace(x, y, kName, kRow), name, 0.54f, Look::kWhite, flags, row);
            ColourByTeam(text, isFriend);
            text.mTextFlags &= ~u32(kTextWrap); // long names are cut off
            ShowWhenAnswered(text, isShown, number.c_str(), "1");
        };
        constexpr char kKiller[] = "Dravik2.Chat.KilledMessageKillerName";
        constexpr char kVictim[] = "Dravik2.Chat.KilledMessageVictimName";
        addName(kX, kKiller, "Dravik2.Chat.KilledMessageLocalKillerNameVisibility", true, kTextRight);
        addName(kX, kKiller, "Dravik2.Chat.KilledMessageRemoteKillerNameVisibility", false, kTextRight);
        ImageElement &weapon = AddImage(
            line, MakePlace(kX + kName + 6, y + 4, kWeapon - 12, kRow - 10), Look::kWhite, Look::kDiamondTexture);
        FillFrom(weapon, "Dravik2.Chat.KilledMessageWeaponIcon");
        weapon.GetOrCreateCommands().mPopulateNumber = row;
        const f32 x = kX + kName + kWeapon;
        addName(x, kVictim, "Dravik2.Chat.KilledMessageLocalVictimNameVisibility", true, 0);
        addName(x, kVictim, "Dravik2.Chat.KilledMessageRemoteVictimNameVisibility", false, 0);
        TextElement &distance = AddSign(line,
                                        MakePlace(x + kName, y, kDistance, kRow),
                                        "Dravik2.Chat.KilledMessageDistance",
                                        0.5f,
                                        kSoft,
                                        kTextRight,
                                        row);
        ShowWhenAnswered(distance, "Dravik2.Chat.KilledMessageDistanceVisibility", number.c_str(), "1");
    }
}

/// The player's killer and his shot, after a death.
static void AddKiller(GUIObject &parent)
{
    Group &group = AddGroup(parent, "Killer");
    ShowWhen(group, "DV2.HUD.DisplayShotScoreForLocalPlayerDeath", "1");
    AddSign(group, MakeCentredPlace(250, 500, 30), nullptr, 0.62f, kSoft, kTextCentre)
        .SetTextKey(HashName(Names::kMenuTexts), HashName("Match.KilledBy"));
    AddSign(group, MakeCentredPlace(278, 600, 44), "DV2.HUD.RenderKillerNameFromShotScore", 1, kEmber, kTextCentre)
        .mTextFlags &= ~u32(kTextWrap);
    AddSign(group, MakeCentredPlace(322, 600, 30), "DV2.HUD.RenderShotScoreStringForKiller", 0.6f, kSoft, kTextCentre);
    AddSign(group, MakeCentredPlace(348, 300, 26), "DV2.HUD.RenderShotScoreForKiller", 0.56f, kEmber, kTextCentre);
    AddSign(group, MakeCentredPlace(224, 600, 26), "DV2.HUD.RenderTagAssistForDeath", 0.56f, kSoft, kTextCentre);
}

/// News about flags and tags, and the number of tags that the player carries.
static void AddModeNews(GUIObject &parent)
{
    constexpr char kEvent[] = "DV2.HUD.RenderGameModesNotifications";
    for (const char *variable : {"DV2.HUD.FlagStatusChanged", "DV2.HUD.DogTagStatusChanged"})
    {
        Group &group = AddGroup(parent, variable);
        ShowWhen(group, variable, "1");
        AddSign(group, MakePlace(kLeft + 24, kNews, 600, kNewsLine), kEvent, 0.66f);
    }
    Group &tags = AddGroup(parent, "Tags");
    ShowWhenAnswered(tags, "DV2.HUD.HasTags", nullptr, "1");
    constexpr Rect kCount = MakePlace(kLeft + 24, 560, 90, 40);
    FlashWhen(AddSign(tags, kCount, "DV2.HUD.RenderTagHarvestHandScore", 0.9f, Look::kAccent),
              "DV2.HUD.TagHarvestHandScoreChanged");
    AddSign(tags, MakePlace(kLeft + 96, 566, 300, 30), nullptr, 0.56f, kSoft)
        .SetTextKey(HashName(Names::kMenuTexts), HashName("Tag.InHand"));
}

/// A sign and an arrow for each team's flag.
static void AddFlagSigns(GUIObject &parent)
{
    CustomElement &element = AddObject<CustomElement>(parent, kSignArea);
    SetBindingName(element.mDrawCommand, "DV2.HUD.RenderFlagIndicators");
    for (const Vector4 &colour : {kRedTeam, kBlueTeam, kSoft})
    {
        AddImage(element, MakePlace(0, 0, 26, 26), colour, kPlaceSign);
        AddImage(element, MakePlace(0, 0, 30, 30), colour, kPlaceArrow);
    }
}

/// How many tags lie in each place.
static void AddTagCounts(GUIObject &parent)
{
    CustomElement &element = AddObject<CustomElement>(parent, {{}, Look::kPageSize}); // tags lie at the player's feet
    SetBindingName(element.mDrawCommand, "DV2.HUD.RenderMultiTagValue");
    AddSign(element, MakePlace(0, 0, 40, 30), nullptr, 0.7f, Look::kWhite, kTextCentre);
}

/// The chat, newest line at the bottom.
static void AddChat(GUIObject &parent)
{
    constexpr f32 kBottom = 544, kLine = 24;
    constexpr u32 kLines = 6;
    constexpr f32 kWidth = 506; // as far as the score of a shot
    const Rect place = MakePlace(kLeft - 4, kBottom - kLine * kLines, kWidth, kLine * kLines);
    ListBox &list = AddChatLines(parent, place, kLines, 0.52f, Look::kWhite, WithAlpha(Look::kNight, 0.5f));
    Animate(list, kFade);
    ShowWhen(list, "Dravik2.Chat.DisplaySpamMessageBox", "1");
    ShowWhenAnswered(list, "Dravik2.Multiplayer.IsScoreboardOpen", nullptr, "0"); // the scoreboard covers this place
    for (u32 i = 0; i < 3; ++i)
    {
        AddDarkRim(static_cast<TextElement &>(*list.GetTemplate(i).GetOwnChildren()[1]));
    }
}

/// A vote that the player can take part in.
static void AddVote(GUIObject &parent)
{
    Group &group = AddGroup(parent, "Vote");
    ShowWhenAnswered(group, "Vote.InProgress", nullptr, "1");
    AddSign(group, MakeCentredPlace(100, 620, 30), "Vote.PopType", 0.66f, Look::kWhite, kTextCentre);
    AddSign(group, MakeCentredPlace(130, 620, 26), "Vote.Pop.State", 0.54f, Look::kAccent, kTextCentre);
}

static void AddReturn(GUIObject &parent)
{
    Group &group = AddGroup(parent, "Return");
    ShowWhen(group, "Dravik2.Player.DisplayRespawnTimer", "1");
    // Between the cause of his death and the score of his own last shot.
    AddSign(group, MakeCentredPlace(374, 600, 24), nullptr, 0.54f, kSoft, kTextCentre)
        .SetTextKey(HashName(Names::kMenuTexts), HashName("Match.Return"));
    AddSign(group, MakeCentredPlace(396, 200, 32), "DV2.HUD.RenderRespawnTimer", 0.8f, Look::kAccent, kTextCentre);
    Group &question = AddGroup(parent, "Press to return");
    ShowWhen(question, "Dravik2.Player.DisplayRespawnMessage", "1");
    AddSign(question, MakeCentredPlace(384, 600, 28), nullptr, 0.62f, Look::kWhite, kTextCentre)
        .SetTextKey(HashName(Names::kMenuTexts), HashName("Match.PressToReturn"));
}

/// The friend whom a dead player is watching.
static void AddWatchedFriend(GUIObject &parent)
{
    constexpr char kFriend[] = "DV2.HUD.RenderWatchedFriend";
    Group &group = AddGroup(parent, "WatchedFriend");
    ShowWhenAnswered(group, kFriend, nullptr, "1");
    AddSign(group, MakeCentredPlace(612, 600, 34), kFriend, 0.7f, Look::kWhite, kTextCentre);
}

/// Says why nobody can move yet.
static void AddWarmup(GUIObject &parent)
{
    Group &group = AddGroup(parent, "Warmup");
    ShowWhenAnswered(group, "Dravik2.MP.IsWarmup", nullptr, "1");
    AddSign(group, MakeCentredPlace(190, 600, 28), nullptr, 0.62f, Look::kWhite, kTextCentre)
        .SetTextKey(HashName(Names::kMenuTexts), HashName("Match.Begins"));
    AddSign(group, MakeCentredPlace(218, 200, 60), "DV2.HUD.RenderWarmupTimer", 1.3f, Look::kAccent, kTextCentre);
}

static void AddMateSigns(GUIObject &parent)
{
    CustomElement &element = AddObject<CustomElement>(parent, kSignArea);
    SetBindingName(element.mDrawCommand, "DV2.HUD.RenderBuddyPosition");
    AddImage(element, MakePlace(0, 0, 18, 18), kSoft, kMark);
    AddImage(element, MakePlace(0, 0, 34, 34), kEmber, kHeart);
    AddImage(element, MakePlace(0, 0, 18, 18), {0.4f, 0.4f, 0.4f, 1}, kMark);
    AddImage(element, MakePlace(0, 0, 30, 30), kEmber, kPlaceArrow);
    AddSign(element, MakePlace(0, 0, 220, 24), nullptr, 0.5f, Look::kWhite, kTextCentre);
}

/// Says why the player can't stand up or get down.
static void AddStanceRefusals(GUIObject &parent)
{
    constexpr const char *kRefusals[][2] = {{"Dravik2.HUD.CanNotStand", "Stance.NoRoomToStand"},
                                            {"Dravik2.HUD.CanNotCrouch", "Stance.NoRoomToCrouch"},
                                            {"Dravik2.HUD.CanNotProne", "Stance.NoRoomToLie"}};
    for (const auto &[variable, text] : kRefusals)
    {
        Group &group = AddGroup(parent, text);
        ShowWhen(group, variable, "1");
        AddSign(group, MakeCentredPlace(536, 500, 30), nullptr, 0.62f, Look::kWhite, kTextCentre)
            .SetTextKey(HashName(Names::kMenuTexts), HashName(text));
    }
}

static void AddMainPage(DataSet &data)
{
    PageBuilder page(Names::kHUDPage);
    SetUpHUDPage(page, 50);
    AddHarm(page.GetBody());
    AddPlaceSigns(page.GetBody());
    AddSupplySigns(page.GetBody()); // leaves out what would cover the former
    AddTagSigns(page.GetBody());
    AddMateSigns(page.GetBody());
    AddFlagSigns(page.GetBody());
    AddTagCounts(page.GetBody());
    for (GUIObject *part : {static_cast<GUIObject *>(&page.GetBody()), static_cast<GUIObject *>(&page.GetFooter())})
    {
        Group &group = AddGroup(*part, part == &page.GetBody() ? "Middle" : "Edge", kGlobalFade);
        ShowWhen(group, "DV2.HUD.DeathFadeTimer", "0");
        ShowWhen(group, "DV2.HUD.IsMapOpen", "0");
        if (part == &page.GetBody())
        {
            AddSurroundings(group, "DV2.HUD.RenderAwarenessMeter");
            AddReticule(group);
            AddFuse(group);
            Group &nearMiss = AddGroup(group, "NearMiss");
            ShowWhen(nearMiss, "DV2.HUD.NearMissIndicatorActive", "1");
            AddImage(nearMiss, Look::kWholeScreen, {1, 1, 1, 0.22f}, kVignette);
            Group &scores = AddGroup(group, "Scores");
            ShowWhen(scores, "Player.InScope", "0"); // the scope has its own
            ShowWhenAnswered(scores, "Dravik2.Multiplayer.IsScoreboardOpen", nullptr, "0");
            AddScores(scores, 428);
            AddWaves(group);
            AddMatchClock(group);
            AddMatchScores(group);
            Group &news = AddGroup(group, "News"); // the scoreboard covers this place
            ShowWhenAnswered(news, "Dravik2.Multiplayer.IsScoreboardOpen", nullptr, "0");
            AddOthers(news);
            AddKillFeed(news);
            AddKiller(news);
            AddModeNews(news);
            AddReturn(group);
            AddWarmup(group);
            AddVote(group);
            AddChat(group);
            AddObjectives(group);
            AddAdvice(group);
            AddCheckpointNote(group);
            continue;
        }
        AddHealth(group);
        Group &heart = AddGroup(group, "Heart");
        ShowWhen(heart, "Dravik2.HUD.IsAiming", "1");
        AddHeart(heart, {kLeft - 4, 612});
        AddWeapon(group);
        AddItem(group);
        AddWheel(group);
        AddNoise(group);
        AddPrompts(group, u32(kMostActionPrompts));
        AddStanceRefusals(group);
        AddSearch(group);
        AddRevival(group);
        AddWatchedFriend(group);
        AddSubtitle(group, 464);
    }
    Animate(AddImage(page.GetFooter(), Look::kWholeScreen, {0, 0, 0, 1}), kDeathFade);
    page.Write(data, Names::kLevelPagesFile);
}

// The scope

static void AddCrosshair(GUIObject &parent)
{
    constexpr Vector4 kBlack = {0, 0, 0, 1};
    constexpr f32 kThick = 3.5f, kThin = 1.7f; // thinner lines vanish on small screens
    const auto addLine = [&](f32 left, f32 top, f32 right, f32 bottom) {
        AddImage(parent, {{left, top}, {right, bottom}}, kBlack);
    };
    const f32 x = kMiddle.x, y = kMiddle.y;
    for (const f32 side : {-1.0f, 1.0f})
    {
        const f32 outer = x + side * 340, inner = x + side * 150, gap = x + side * 9;
        addLine(std::min(outer, inner), y - kThick / 2, std::max(outer, inner), y + kThick / 2);
        addLine(std::min(inner, gap), y - kThin / 2, std::max(inner, gap), y + kThin / 2);
    }
    addLine(x - kThin / 2, y - 335, x + kThin / 2, y - 9);
    addLine(x - kThin / 2, y + 9, x + kThin / 2, y + 130);
    for (u32 mark = 1; mark <= 4; ++mark)
    {
        const f32 below = y + 26 * static_cast<f32>(mark);
        const f32 half = mark % 2 != 0 ? 11 : 7;
        addLine(x - half, below - kThin / 2, x + half, below + kThin / 2);
    }
    AddCentred(parent, kMiddle, {8, 8}, kDot, Look::kAccent);
}

/// Surrounds the picture of an opening with black.
static void AddOpening(GUIObject &parent, const Vector2 &half, const char *texture)
{
    constexpr Vector4 kBlack = {0, 0, 0, 1};
    const Rect hole = {kMiddle - half, kMiddle + half};
    const Rect whole = Look::kWholeScreen;
    AddImage(parent, hole, Look::kWhite, texture);
    AddImage(parent, {whole.mMin, {hole.mMin.x + 1, whole.mMax.y}}, kBlack);
    AddImage(parent, {{hole.mMax.x - 1, whole.mMin.y}, whole.mMax}, kBlack);
    AddImage(parent, {{hole.mMin.x, whole.mMin.y}, {hole.mMax.x, hole.mMin.y + 1}}, kBlack);
    AddImage(parent, {{hole.mMin.x, hole.mMax.y - 1}, {hole.mMax.x, whole.mMax.y}}, kBlack);
}

/// Strength and direction of the wind across the view.
static void AddWind(GUIObject &parent, const Vector2 &corner)
{
    constexpr f32 kWidth = 120, kHeight = 30, kSize = 20;
    Group &group = AddGroup(parent, "Wind");
    ShowWhen(group, "DV2.HUD.DisplayWindMeter", "1");
    AddSign(group,
            MakePlace(corner.x, corner.y, kWidth, kHeight),
            "HUD.Scope.PopulateWind",
            0.6f,
            Look::kWhite,
            kTextRight);
    for (const bool isRight : {false, true})
    {
        ImageElement &arrow = AddCentred(group, corner + Vector2{36, kHeight / 2}, {kSize, kSize}, kPlaceArrow);
        arrow.mAngle = isRight ? kPi / 2 : -kPi / 2;
        ShowWhile(arrow, "DV2.HUD.WindDirection", isRight ? GUICompare::Greater : GUICompare::Less, "0");
    }
}

static void AddScopePage(DataSet &data)
{
    PageBuilder page(Names::kScopePage);
    SetUpHUDPage(page, 52);
    SetBindingName(page.GetPage().mInitCommand, "HUD.Scope.OnInit");
    SetBindingName(page.GetPage().mUpdateCommand, "HUD.Scope.OnUpdate");
    SetBindingName(page.GetPage().mDeinitCommand, "HUD.Scope.OnDeInit");
    Group &body = page.GetBody();
    AddOpening(body, {360, 360}, kScope);
    AddTagSigns(body);
    AddMateSigns(body);
    AddCrosshair(body);
    AddHarm(body);
    AddSurroundings(body, "HUD.Scope.RenderAwarenessMeter2D");

    Group &heart = AddGroup(body, "Heart");
    ShowWhen(heart, "DV2.HUD.Scope.DisplayHeartBeat", "1");
    AddHeart(heart, {kMiddle.x - 290, kMiddle.y + 16});
    Group &breath = AddGroup(heart, "Breath");
    ShowWhen(breath, "DV2.HUD.EmptyLungActive", "1");
    AddBar(breath, MakePlace(kMiddle.x - 288, kMiddle.y + 50, 80, 3), kBreathWidth);
    AddSign(body,
            MakePlace(kMiddle.x + 170, kMiddle.y + 12, 120, 30),
            "HUD.Scope.PopulateRange",
            0.6f,
            Look::kWhite,
            kTextRight);

    AddScores(body, 496);
    AddSubtitle(body, 24);
    AddWind(body, {kMiddle.x + 170, kMiddle.y + 42});
    CustomElement &impact = AddObject<CustomElement>(body, Look::kWholeScreen);
    SetBindingName(impact.mDrawCommand, "HUD.Scope.RenderImpact");
    AddImage(impact, MakePlace(0, 0, 16, 16), Look::kAccent, kRing);

    constexpr char kClip[] = "DV2.HUD.RemainingAmmoInClipVar";
    Group &rounds = AddGroup(body, "Rounds");
    ShowWhen(rounds, "DV2.HUD.Scope.DisplayAmmo", "1");
    TextElement &clip =
        AddSign(rounds, MakeCentredPlace(564, 100, 48), "DV2.HUD.RemainingAmmoInClip", 1, Look::kWhite, kTextCentre);
    ColourUpTo(clip, kClip, "2", Look::kAccent);
    ColourUpTo(clip, kClip, "0", kEmber);
    AddPrompts(body, 1);
    AddChat(body);
    AddVote(body);
    page.Write(data, Names::kLevelPagesFile);
}

/// Marks for measuring, and information about the target in view.
static void AddBinocularsPage(DataSet &data)
{
    PageBuilder page(Names::kBinocularsPage);
    SetUpHUDPage(page, 52);
    SetBindingName(page.GetPage().mInitCommand, "HUD.Binoculars.OnInit");
    SetBindingName(page.GetPage().mUpdateCommand, "HUD.Binoculars.OnUpdate");
    SetBindingName(page.GetPage().mDeinitCommand, "HUD.Binoculars.OnDeInit");
    Group &body = page.GetBody();
    AddOpening(body, {576, 360}, kBinoculars);
    AddTagSigns(body);
    constexpr Vector4 kInk = {0, 0, 0, 0.8f};
    for (i32 mark = -4; mark <= 4; ++mark)
    {
        const f32 half = mark == 0 ? 14 : mark % 2 == 0 ? 8 : 5;
        const f32 x = kMiddle.x + 40 * static_cast<f32>(mark);
        AddImage(body, {{x - 0.7f, kMiddle.y - half}, {x + 0.7f, kMiddle.y + half}}, kInk);
    }
    AddHarm(body);
    AddSubtitle(body, 24);
    AddSurroundings(body, "HUD.Scope.RenderAwarenessMeter2D");
    AddSign(body, MakeCentredPlace(620, 200, 30), "HUD.Scope.PopulateRange", 0.6f, Look::kWhite, kTextCentre);

    constexpr const char *kShown[] = {
        "DV2.HUD.Tagging.DisplyingRow1", "DV2.HUD.Tagging.DisplyingRow3", "DV2.HUD.Tagging.DisplyingRow5"};
    for (u32 row = 0; row < std::size(kShown); ++row)
    {
        Group &line = AddGroup(body, row == 0 ? "Who" : row == 1 ? "State" : "Distance");
        ShowWhen(line, kShown[row], "1");
        AddSign(line,
                MakePlace(kMiddle.x + 190, kMiddle.y + 40 + 30 * static_cast<f32>(row), 240, 30),
                "DV2.HUD.Tagging.PopulateTagInfo",
                0.6f,
                row == 0 ? kEmber : Look::kWhite,
                0,
                row);
    }
    for (const bool isMarked : {false, true})
    {
        Group &hint = AddGroup(body, isMarked ? "Unmark" : "Mark");
        ShowWhen(hint, "DV2.HUD.Tagging.DisplyingRow1", "1");
        ShowWhen(hint, "DV2.HUD.Tagging.LookingAtTag", isMarked ? "1" : "0");
        AddSign(hint, MakeCentredPlace(560, 400, 38), nullptr, 0.7f, Look::kWhite, kTextCentre)
            .SetTextKey(HashName(Names::kMenuTexts), HashName(isMarked ? "Tagging.Unmark" : "Tagging.Mark"));
    }
    AddChat(body);
    AddVote(body);
    page.Write(data, Names::kLevelPagesFile);
    for (const bool isMatch : {false, true})
    {
        const BlueprintAttributeData attributes[] = {
            BlueprintAttributeData::Float(kTagSignTime, isMatch ? 8 : 30), // seconds that a marker stays
            BlueprintAttributeData::Hash(kTagShowSound, HashName("HUD.Marked")),
            BlueprintAttributeData::Hash(kTagHideSound, HashName("HUD.Unmarked"))};
        data.AddBlueprint("Tagging", {isMatch ? kMatchTaggingTuning : kTaggingTuning, 0, attributes});
    }
}

static void AddTuning(DataSet &data)
{
    const BlueprintAttributeData attributes[] = {
        BlueprintAttributeData::Float("ObjectiveTime", 5),
        BlueprintAttributeData::Integer("MostActionPrompts", kMostActionPrompts),
        BlueprintAttributeData::Float("InfoPromptTime", 7),
        BlueprintAttributeData::Float("TutorialTime", 7),
        BlueprintAttributeData::Float("LargestWind", 10),
        BlueprintAttributeData::Hash("NoticedSound", HashName("HUD.Noticed")),
        BlueprintAttributeData::Hash("LostSound", HashName("HUD.Lost")),
        BlueprintAttributeData::Hash("NewObjectiveSound", HashName("HUD.NewObjective")),
        BlueprintAttributeData::Hash("DoneObjectiveSound", HashName("HUD.DoneObjective")),
        BlueprintAttributeData::Hash("FriendLostSound", HashName("HUD.Lost")),
        BlueprintAttributeData::Hash("FriendDownSound", HashName("HUD.FriendDown")),
        BlueprintAttributeData::Hash("FriendUpSound", HashName("HUD.DoneObjective"))};
    data.AddBlueprint("HUD", {kHUDTuningName, 0, attributes});
}

/// The texts of prompts, by number.
static void AddPromptData(DataSet &data)
{
    struct Row
    {
        u32 mNumber;
        const char *mText;
    };
    constexpr Row kRows[] = {{0, "Prompt.Reload"},
                             {1, "Prompt.Vault"},
                             {2, "Prompt.Climb"},
                             {3, "Prompt.Cover"},
                             {4, "Prompt.KillSilently"},
                             {5, "Prompt.SearchBody"},
                             {6, "Prompt.CarryBody"},
                             {7, "Prompt.DropBody"},
                             {8, "Prompt.ManGun"},
                             {9, "Prompt.LeaveGun"},
                             {10, "Prompt.Revive"},
                             {11, "Prompt.Emerge"},
                             {12, "Prompt.LeaveCover"},
                             {13, "Prompt.CancelItem"},
                             {14, "Prompt.ReloadSooner"},
                             {27, "Prompt.HoldBreath"},
                             {70, "Prompt.Concentrate"},
                             {71, "Prompt.BreatheOut"},
                             {72, "Prompt.BreatheOut"}};
    for (const Row &row : kRows)
    {
        char name[16];
        std::snprintf(name, sizeof(name), "Prompt%02u", row.mNumber);
        const BlueprintAttributeData attributes[] = {
            BlueprintAttributeData::Hash("TextCategory", HashName(Names::kMenuTexts)),
            BlueprintAttributeData::Hash("TextKey", HashName(row.mText))};
        data.AddBlueprint("HUD", {HashName(name), 0, attributes});
    }
}

void AddHUDPages(DataSet &data)
{
    AddMainPage(data);
    AddScopePage(data);
    AddBinocularsPage(data);
    AddPromptData(data);
    AddTuning(data);
}
}
