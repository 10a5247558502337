// The animations of the HUD. Nearly all of them follow a value of the game, not the time.

#include "data/data_set.h"
#include "data/pages/hud_look.h"
#include "gui/core/animation.h"
#include "gui/gui_types.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <initializer_list>
#include <utility>

namespace Kovra
{
static constexpr u32 kOneNumber = 2;
static constexpr u32 kTwoNumbers = 3;

namespace
{
struct Key
{
    f32 mTime; // 0 to 1
    f32 mX;
    f32 mY = 0;
};
}

static GUIAnimation MakeAnimation(GUIPropertyType type, u32 valueType, std::initializer_list<Key> keys)
{
    GUIAnimation animation;
    animation.mType = type;
    animation.mValueType = valueType;
    animation.mLength = 1;
    animation.mFlags = GUIAnimation::Interpolate;
    for (const Key &key : keys)
    {
        animation.mKeyTimes.GrowAndAppend(key.mTime);
        animation.mKeyValues.GrowAndAppend(key.mX);
        if (valueType == kTwoNumbers)
        {
            animation.mKeyValues.GrowAndAppend(key.mY);
        }
    }
    return animation;
}

static void AddAction(GUIAnimation &animation, u32 event, u32 actions)
{
    GUIEventAction action;
    action.mEvent = event;
    action.mActions = actions;
    animation.mEvents.mEntries.GrowAndAppend(std::move(action));
}

/// Makes the animation follow a variable. The keys are spread over the variable's range.
static GUIAnimation Follow(const char *variable, GUIAnimation animation, f32 smoothing = 0)
{
    animation.mVariable.SetBindingName(variable);
    animation.mSmoothing = smoothing > 0;
    animation.mSmoothingTime = smoothing;
    AddAction(animation, kEventInitialise, kActionPlay);
    return animation;
}

static GUIAnimation MakeFade()
{
    GUIAnimation fade = MakeAnimation(GUIPropertyType::Alpha, kOneNumber, {{0, 0}, {1, 1}});
    fade.mLength = 0.25f;
    AddAction(fade, kEventShown, kActionToFirstFrame | kActionPlay);
    AddAction(fade, kEventHidden, kActionPlayInReverse);
    return fade;
}

/// The ticks mark the edge of the cone in which shots can land, in the view with the weapon at the shoulder.
static GUIAnimation MakeSpread(f32 x, f32 y)
{
    constexpr f32 kWidth = 0.5f; // share of the page at the largest spread
    return Follow(x != 0 ? "Dravik2.HUD.ReticuleScalarX" : "Dravik2.HUD.ReticuleScalarY",
                  MakeAnimation(GUIPropertyType::PagePosition,
                                kTwoNumbers,
                                {{0, 0, 0}, {1, x * kWidth * Look::kPageSize.y / Look::kPageSize.x, y * kWidth}}),
                  0.6f);
}

void AddHUDAnimations(DataSet &data)
{
    using namespace HUDLook;
    using Type = GUIPropertyType;
    const GUIAnimation fade = MakeFade();
    GUIAnimation flash =
        MakeAnimation(Type::Alpha, kOneNumber, {{0, 1}, {0.25f, 0.15f}, {0.5f, 1}, {0.75f, 0.15f}, {1, 1}});
    AddAction(flash, kEventInitialise, kActionPlay); // and again whenever its condition becomes true
    const GUIAnimation global = Follow("DV2.HUD.GlobalAlpha", MakeAnimation(Type::Alpha, kOneNumber, {{0, 0}, {1, 1}}));
    const GUIAnimation health =
        Follow("DV2.HUD.RemainingHealth", MakeAnimation(Type::ScaleX, kOneNumber, {{0, 0}, {1, 1}}));
    const GUIAnimation breath =
        Follow("DV2.HUD.EmptyLungDurationParametric", MakeAnimation(Type::ScaleX, kOneNumber, {{0, 1}, {1, 0}}));
    const GUIAnimation beat =
        Follow("DV2.HUD.HeartRateAnimTimer", MakeAnimation(Type::Alpha, kOneNumber, {{0, 1}, {0.5f, 0.45f}, {1, 1}}));
    const GUIAnimation death =
        Follow("DV2.HUD.DeathFadeTimer", MakeAnimation(Type::Alpha, kOneNumber, {{0, 0}, {1, 1}}));
    const GUIAnimation lines = Follow(
        "DV2.HUD.ObjectiveOffset",
        MakeAnimation(Type::PagePosition, kTwoNumbers, {{0, 0, 0}, {1, 0, -10 * kObjectiveLine / Look::kPageSize.y}}),
        0.3f);
    const GUIAnimation search =
        Follow("DV2.HUD.SearchProgress", MakeAnimation(Type::ScaleX, kOneNumber, {{0, 0}, {1, 1}}));
    // The range of a voice matters most, so it takes up most of the bar.
    constexpr Vector2 kReaches[] = {{0, 0}, {0.05f, 0.2f}, {0.125f, 0.45f}, {0.3f, 0.75f}, {1, 1}};
    const GUIAnimation noise = Follow("DV2.HUD.CurrentNoiseLevel",
                                      MakeAnimation(Type::ScaleX,
                                                    kOneNumber,
                                                    {{kReaches[0].x, kReaches[0].y},
                                                     {kReaches[1].x, kReaches[1].y},
                                                     {kReaches[2].x, kReaches[2].y},
                                                     {kReaches[3].x, kReaches[3].y},
                                                     {kReaches[4].x, kReaches[4].y}}),
                                      0.15f);
    constexpr f32 kAcross = kNoiseBar / Look::kPageSize.x;
    const GUIAnimation limit = Follow("DV2.HUD.AllowedNoiseLevel",
                                      MakeAnimation(Type::PagePosition,
                                                    kTwoNumbers,
                                                    {{kReaches[0].x, kReaches[0].y * kAcross},
                                                     {kReaches[1].x, kReaches[1].y * kAcross},
                                                     {kReaches[2].x, kReaches[2].y * kAcross},
                                                     {kReaches[3].x, kReaches[3].y * kAcross},
                                                     {kReaches[4].x, kReaches[4].y * kAcross}}),
                                      0.3f);
    const GUIAnimation revival =
        Follow("DV2.HUD.ResuscitationProgress", MakeAnimation(Type::ScaleX, kOneNumber, {{0, 0}, {1, 1}}));
    const GUIAnimation spread[] = {MakeSpread(0, -1), MakeSpread(0, 1), MakeSpread(-1, 0), MakeSpread(1, 0)};
    const NamedAnimation animations[] = {{kFade, &fade},
                                         {kFlash, &flash},
                                         {kGlobalFade, &global},
                                         {kHealthWidth, &health},
                                         {kBreathWidth, &breath},
                                         {kHeartBeat, &beat},
                                         {kDeathFade, &death},
                                         {kObjectiveLines, &lines},
                                         {kSearchWidth, &search},
                                         {kNoiseWidth, &noise},
                                         {kNoiseLimit, &limit},
                                         {kRevivalWidth, &revival},
                                         {kSpread[0], &spread[0]},
                                         {kSpread[1], &spread[1]},
                                         {kSpread[2], &spread[2]},
                                         {kSpread[3], &spread[3]}};
    WriteAnimationsChunk(data.File(Names::kMenuTexturesFile), animations);
}
}
