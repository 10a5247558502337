// The animations of the menus. Pages refer to them by name, and share them.

#include "data/data_set.h"
#include "data/pages/look.h"
#include "gui/core/animation.h"
#include "gui/gui_types.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <initializer_list>

namespace Kovra
{
static constexpr u32 kOneNumber = 2;
static constexpr u32 kFourNumbers = 4;
static constexpr u32 kEaseInAndOut = 1;

/// The keys are evenly spaced in time.
static GUIAnimation MakeTrack(GUIPropertyType type, u32 valueType, f32 seconds, std::initializer_list<f32> values)
{
    GUIAnimation animation;
    animation.mType = type;
    animation.mValueType = valueType;
    animation.mLength = seconds;
    animation.mFlags = GUIAnimation::Interpolate;
    const u32 keys = static_cast<u32>(values.size()) / animation.GetValueSize();
    for (u32 key = 0; key < keys; ++key)
    {
        animation.mKeyTimes.GrowAndAppend(static_cast<f32>(key) / static_cast<f32>(keys - 1));
    }
    for (const f32 value : values)
    {
        animation.mKeyValues.GrowAndAppend(value);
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

static GUIAnimation FollowPage(GUIAnimation animation)
{
    animation.mEasing = kEaseInAndOut;
    AddAction(animation, kEventOpening, kActionToFirstFrame | kActionPlay);
    AddAction(animation, kEventOpeningBack, kActionToFirstFrame | kActionPlay);
    AddAction(animation, kEventClosing, kActionPlayInReverse);
    AddAction(animation, kEventClosingBack, kActionPlayInReverse);
    return animation;
}

static GUIAnimation FollowFocus(GUIAnimation animation)
{
    // A track has an effect only while it plays. So at rest it keeps playing backwards against its first frame.
    AddAction(animation, kEventInitialise, kActionToFirstFrame | kActionPlayInReverse);
    AddAction(animation, kEnterRollOn, kActionPlay);
    AddAction(animation, kEnterRollOff, kActionPlayInReverse);
    return animation;
}

static GUIAnimation Repeat(GUIAnimation animation, u32 easing = 0)
{
    animation.mFlags |= easing ? GUIAnimation::PingPong : GUIAnimation::Loop;
    animation.mEasing = easing;
    AddAction(animation, kEventInitialise, kActionPlay);
    return animation;
}

void AddMenuAnimations(DataSet &data)
{
    using Type = GUIPropertyType;
    constexpr Vector4 kFrom = Look::kMuted;
    constexpr Vector4 kTo = Look::kAccent;
    const GUIAnimation pageFade = FollowPage(MakeTrack(Type::Alpha, kOneNumber, 0.2f, {0, 1}));
    const GUIAnimation focusFade = FollowFocus(MakeTrack(Type::Alpha, kOneNumber, 0.12f, {0, 1}));
    const GUIAnimation focusColour = FollowFocus(
        MakeTrack(Type::Colour, kFourNumbers, 0.12f, {kFrom.x, kFrom.y, kFrom.z, 1, kTo.x, kTo.y, kTo.z, 1}));
    const GUIAnimation pulse = Repeat(MakeTrack(Type::Alpha, kOneNumber, 1.3f, {1, 0.45f}), kEaseInAndOut);
    const GUIAnimation flicker =
        Repeat(MakeTrack(Type::Alpha, kOneNumber, 2.3f, {1, 0.7f, 0.9f, 0.8f, 1, 0.6f, 0.85f, 0.95f, 0.7f, 1}));
    const GUIAnimation drift = Repeat(MakeTrack(Type::TextureRect, kFourNumbers, 240, {0, 0, 1, 1, 1, 0, 2, 1}));
    const NamedAnimation animations[] = {{Look::kPageFade, &pageFade},
                                         {Look::kFocusFade, &focusFade},
                                         {Look::kFocusColour, &focusColour},
                                         {Look::kPulse, &pulse},
                                         {Look::kFlicker, &flicker},
                                         {Look::kDrift, &drift}};
    WriteAnimationsChunk(data.File(Names::kMenuTexturesFile), animations);
}
}
