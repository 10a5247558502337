// The blackboard: what trees, squads, messages and scripts read and write of a character's mind. One row for each
// value. Only data knows the names behind the keys.

#include "ai/characters/character_controller.h"
#include "ai/perception/brain.h"
#include "core/time/frame_timer.h"
#include "game/characters/actor.h"

namespace Kovra
{
namespace
{
using Controller = CharacterAiController;

struct Property
{
    NameHash mKey;
    void (*mRead)(Controller &controller, TypedValue &outValue);
    bool (*mWrite)(Controller &controller, const TypedValue &value) = nullptr; // null: read only
};

const PerceptionRecord &Focus(Controller &controller)
{
    static const PerceptionRecord sNone;
    const PerceptionRecord *focus = controller.GetFocus();
    return focus ? *focus : sNone;
}

/// Of one way of learning; 0 for the others.
void ReadKind(Controller &controller, PerceptionOrigin origin, NameHash type, TypedValue &outValue)
{
    const PerceptionRecord &focus = Focus(controller);
    outValue.AssignEnumValue({focus.mOrigin == origin ? focus.mKind : 0, type});
}

bool WriteMode(EnumValue &mode, const TypedValue &value)
{
    EnumValue wanted;
    if (!value.GetEnumValue(wanted) || wanted.mType != mode.mType)
    {
        return false;
    }
    mode = wanted;
    return true;
}

/// A field that is kept as it was written.
#define FIELD(key, field, Kind)                                                                                        \
    {                                                                                                                  \
        key, [](Controller &c, TypedValue &out) { out.Assign##Kind##Value(c.mMemory.field); },                         \
            [](Controller &c, const TypedValue &value) { return value.Get##Kind##Value(c.mMemory.field); }             \
    }

constexpr Property kProperties[] = {
    // Whom it deals with.
    {0xAD3C592B, [](Controller &c, TypedValue &out) { out = MakeEntityRefValue(c.GetCurrentTargetId(), kActorClass); }},
    {0x4E9D5816, [](Controller &c, TypedValue &out) { out.AssignVector3Value(Focus(c).mPerceivedPosition); }},
    {0xBA73B1EB, [](Controller &c, TypedValue &out) { out.AssignIntValue(i32(Focus(c).mSerial)); }},
    {0xD9297A46,
     [](Controller &c, TypedValue &out)
     { out.AssignFloatValue(c.GetFocus() ? gFrameTimer.mGameClock - Focus(c).mAge : 1e30f); }},
    {0x1E4CF8D8,
     [](Controller &c, TypedValue &out) {
         out.AssignEnumValue({u32(Focus(c).mOrigin), 0x3A133CB4});
     }},
    {0x99ADE261, [](Controller &c, TypedValue &out) { ReadKind(c, PerceptionOrigin::Seen, 0xB2256636, out); }},
    {0xD1C0A53A, [](Controller &c, TypedValue &out) { ReadKind(c, PerceptionOrigin::Heard, 0xE30ED2C5, out); }},
    {0x86F8ED0A, [](Controller &c, TypedValue &out) { ReadKind(c, PerceptionOrigin::Touched, 0x828A3CF7, out); }},
    FIELD(0xDE3B92CC, mScriptedTarget, EntityRef),

    // How it feels.
    {0x2423AA43,
     [](Controller &c, TypedValue &out) {
         out.AssignEnumValue({u32(c.GetAwareness()), 0xD36B84F3});
     },
     [](Controller &c, const TypedValue &value)
     {
         EnumValue awareness;
         const bool isRight = value.GetEnumValue(awareness);
         c.SetAwareness(isRight ? Awareness(awareness.mValue & 3) : c.GetAwareness());
         return isRight;
     }},
    FIELD(0x3F5C3A03, mIsEngaged, Bool),

    // What squads and scripts tell it.
    {0x175A5BC7,
     [](Controller &c, TypedValue &out) { out.AssignEnumValue(c.mMemory.mMode); },
     [](Controller &c, const TypedValue &value)
     {
         const u32 before = c.mMemory.mMode.mValue;
         const bool isRight = WriteMode(c.mMemory.mMode, value);
         c.mMemory.mHasModeChanged |= before != c.mMemory.mMode.mValue;
         return isRight;
     }},
    FIELD(0x482D5A9E, mHasModeChanged, Bool),
    {0xDDAC0746,
     [](Controller &c, TypedValue &out)
     {
         constexpr u32 kScripted = 1;
         const bool isScripted = c.mMemory.mScriptedTarget.mEntity != kNoEntity;
         out.AssignEnumValue(isScripted ? EnumValue{kScripted, 0x443025F7} : c.mMemory.mDefaultMode);
     },
     [](Controller &c, const TypedValue &value) { return WriteMode(c.mMemory.mDefaultMode, value); }},
    FIELD(0x29E3E387, mTarget, EntityId),
    {0x534DA006,
     [](Controller &c, TypedValue &out)
     {
         const EntityId scripted = c.mMemory.mScriptedTarget.mEntity;
         out.AssignEntityIdValue(scripted != kNoEntity ? scripted : c.mMemory.mFallbackTarget);
     },
     [](Controller &c, const TypedValue &value) { return value.GetEntityIdValue(c.mMemory.mFallbackTarget); }},
    FIELD(0x06D5A99C, mPointA, Vector3),
    FIELD(0xB3FF0E9B, mPointB, Vector3),

    // What trees note.
    FIELD(0x36A3E709, mCover[0], EntityRef),
    FIELD(0x294716CA, mCover[1], EntityRef),
    FIELD(0xBA36FA59, mAsset, AssetRef),
};
#undef FIELD

const Property *FindProperty(NameHash key)
{
    for (const Property &property : kProperties)
    {
        if (property.mKey == key)
        {
            return &property;
        }
    }
    return nullptr;
}
}

bool CharacterAiController::GetProperty(NameHash key, TypedValue &outValue)
{
    const Property *property = FindProperty(key);
    if (property)
    {
        property->mRead(*this, outValue);
    }
    return property != nullptr;
}

bool CharacterAiController::SetProperty(NameHash key, const TypedValue &value)
{
    const Property *property = FindProperty(key);
    return property && property->mWrite && property->mWrite(*this, value);
}

void CharacterAiController::SetAwareness(Awareness awareness)
{
    mAwareness = GetActor().GetPosture() == Posture::Down ? Awareness::Calm : awareness;
    GetActor().mAlertness = u32(mAwareness); // its body shows it
    mMemory.mIsEngaged |= awareness == Awareness::Fighting;
}
}
