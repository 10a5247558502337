// The blackboard: values of a character's mind that trees, squads, messages and scripts read and write. Each has one
// row. Only data knows the names behind the keys.

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "ai/perception/speech_events.h"
#include "ai/squads/infantry_squad.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/path_task.h"
#include "animation/animation_template.h"
#include "core/maths/curve.h"
#include "core/maths/matrix.h"
#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/classes/nodes/node.h"
#include "entity/core/entity_lists.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/characters.h"
#include "game/characters/property_names.h"
#include "game/characters/reference_points.h"
#include "game/objects/markup_nodes.h"
#include "game/objects/turret.h"
#include "game/weapons/item.h"
#include "physics/collision/ray_cast.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>
#include <iterator>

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

/// Reads the kind of perception if the focus was perceived in this way, else 0.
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

/// The blueprint that defines how the character fights.
const Blueprint *FindAiBlueprint(const Controller &controller)
{
    const Blueprint *object = FindObjectBlueprint(controller.GetActor());
    return FindBlueprint(kAiCategory, GetBlueprintInt(object, ActorAttribute::kAiBlueprint, 0));
}

const PerceptionRecord &Trace(Controller &controller)
{
    static const PerceptionRecord sNone{.mPerceivedPosition = {1e30f, 1e30f, 1e30f}};
    const PerceptionRecord *trace =
        controller.GetBrain() ? controller.GetBrain()->GetStimulusSensor().FindTrace() : nullptr;
    return trace ? *trace : sNone;
}

Vector3 GetYoungestNoise(Controller &controller)
{
    const PerceptionRecord *youngest = nullptr;
    if (CharacterPerceptionBrain *brain = controller.GetBrain())
    {
        for (const PerceptionRecord &record : brain->GetStimulusSensor().GetRecords())
        {
            if (record.mState != PerceptionState::Stale && record.mKind != StimulusKind::kEverywhere &&
                !brain->ExcludesEntity(record.mEntity) && (!youngest || record.mAge < youngest->mAge))
            {
                youngest = &record;
            }
        }
    }
    return youngest ? youngest->mPerceivedPosition : Vector3();
}

// Characters lose heart if they hear too many shots at a time.
u32 CountShots(Controller &controller, const TypedValue *query = nullptr)
{
    constexpr NameHash kWindow = 0x40A73D9D; // seconds
    const CharacterPerceptionBrain *brain = controller.GetBrain();
    f32 window = GetBlueprintFloat(FindAiBlueprint(controller), kWindow, 32);
    if (query)
    {
        query->GetFloatValue(window);
    }
    return brain ? brain->GetStimulusSensor().CountShots(window) : 0;
}

/// The state of what the character knows about an entity, 0 if nothing.
u32 GetRecordState(Controller &controller, const TypedValue *query)
{
    i32 entity = 0;
    const bool isAsked = query && query->GetIntValue(entity) && controller.GetBrain();
    const PerceptionRecord *record = isAsked ? controller.GetBrain()->FindAnyRecord(u32(entity)) : nullptr;
    return record ? u32(record->mState) : 0;
}

i32 GetBearableShots(Controller &controller)
{
    return controller.GetBrain() ? GetBlueprintInteger(FindAiBlueprint(controller), 0x05C81E57, 0) +
                                       GetBlueprintInteger(GetAIRulesBlueprint(), 0x31F1139D, 0)
                                 : 0;
}

f32 GetPressure(Controller &controller)
{
    const i32 most = GetBearableShots(controller);
    const i32 shots = i32(CountShots(controller));
    if (most < shots || most == 0 || shots == 0)
    {
        return most != 0 && shots == 0 ? 0 : 1;
    }
    const NameHash name = GetBlueprintInt(FindAiBlueprint(controller), 0x42E2DFEA, 0);
    const FloatCurve *curve = FindBlueprintCurve(kAiCategory, name);
    return curve ? EvaluateCurve(*curve, f32(shots - 1) / f32(most)) : 1;
}

/// The class of the weapon in its hands.
u32 GetWeaponClass(Controller &controller)
{
    constexpr u32 kNone = 3;
    static constexpr u32 kClasses[] = {kNone, 2, 0, 1, 1};
    const Item *weapon = GetWeaponInUse(controller.GetActor());
    const u32 kind = weapon ? u32(weapon->mClassCode) : 0;
    return kind < std::size(kClasses) ? kClasses[kind] : kNone;
}

f32 GetWayLeft(Controller &controller)
{
    BehaviourTask *top = controller.GetTaskStackTop();
    BehaviourTask *walk = top ? FindChildTaskOfType(*top, FollowPathTask::kType, true) : nullptr;
    return walk ? GetPathLengthLeft(static_cast<FollowPathTask &>(*walk)) : 0;
}

/// True if the target is within the area in which the character may move.
bool IsTargetInReach(Controller &controller)
{
    const AnchorPoint *anchor = GetAnchorPoints().FindClassInstance(controller.GetActor().mAnchor);
    return !anchor || !controller.GetFocus() || anchor->ContainsPoint(Focus(controller).mPerceivedPosition);
}

// Partner: the one whom the character helps up or carries

/// A place beside the partner with room to kneel, or a step further out, where the character approaches from. Keeps the
/// side while the partner stays the same, as the character itself will soon be there. Returns 0 if there is no partner
/// or no room.
Vector3 GetPlaceBesidePartner(Controller &controller, bool isFurtherOut)
{
    constexpr f32 kBeside = 1, kFurtherOut = 1.5f, kHalfWidth = 0.5f; // metres
    CharacterAiController::Memory &memory = controller.mMemory;
    const Actor *partner = FindActor(controller.GetActor().mPartner);
    if (!partner)
    {
        return {};
    }
    if (memory.mSideOf != partner->GetId() || memory.mPartnerSide == 0)
    {
        const Vector3 way = ToLocal(partner->GetOrientation(), controller.GetHostPosition() - partner->GetPosition());
        const f32 nearer = way.x < 0 ? -1 : 1;
        // The character itself doesn't block the place, but a wall does.
        const RayQuery side{.mStart = partner->GetPosition() + kWorldUp * 0.5f,
                            .mDirection = ToWorld(partner->GetOrientation(), {nearer, 0, 0}),
                            .mLength = kBeside + kFurtherOut};
        RayHit wall;
        const bool isThere = std::fabs(way.x) < kBeside + kFurtherOut && std::fabs(way.y) < kHalfWidth &&
                             std::fabs(way.z) < kHalfWidth && !RayTestStaticWorld(side, wall);
        memory.mSideOf = partner->GetId();
        memory.mPartnerSide = isThere || partner->IsOffsetClear({nearer * kBeside, 0, 0}) ? nearer
                              : partner->IsOffsetClear({-nearer * kBeside, 0, 0})         ? -nearer
                                                                                          : 0;
    }
    const f32 distance = isFurtherOut ? kBeside + kFurtherOut : kBeside;
    return memory.mPartnerSide == 0
               ? Vector3()
               : partner->GetPosition() + ToWorld(partner->GetOrientation(), {memory.mPartnerSide * distance, 0, 0});
}

/// The item in the character's hand that it is about to throw. Null if there is none.
const PhysicalObject *FindHeldItem(const Controller &controller)
{
    const InventoryCategory *items = controller.GetActor().mItems.FindInventoryCategory(kItemGroup);
    for (const Item *item : items ? items->GetItems() : Span<Item *const>())
    {
        if (item->GetKind() == ItemKind::Thrown && item->mAssociatedEntity != kNoEntity)
        {
            return FindPhysicalObject(item->mAssociatedEntity);
        }
    }
    return nullptr;
}

// Mounted gun, chosen or manned

const TurretClient *FindGun(Controller &controller)
{
    return FindTurretClient(controller.mMemory.mTurret);
}

bool IsGunFree(Controller &controller)
{
    const TurretClient *gun = FindGun(controller);
    const EntityId user = gun ? gun->GetOperator() : kNoEntity;
    return gun && (user == kNoEntity || user == controller.GetActor().GetId());
}

/// True if another gunner has just left the gun and may come back.
bool IsGunBusy(const Controller &controller)
{
    const BaseEntity *entity = FindEntity(controller.mMemory.mTurret);
    const auto *gun = entity && entity->GetClassId() == Turret::kClass ? static_cast<const Turret *>(entity) : nullptr;
    return gun && gun->GetOperator() != controller.GetActor().GetId() &&
           gun->GetReleaseTime() > gFrameTimer.mScaledTime;
}

/// A random point ahead of the gun, for gunners without a target.
Vector3 GetGunWatchPoint(Controller &controller)
{
    constexpr f32 kRange = 25, kHeight = 1.2f; // metres
    const TurretClient *gun = FindGun(controller);
    if (!gun)
    {
        return controller.GetHostPosition(BoneName::kMiddle) + controller.GetHostAimDirection() * kRange;
    }
    const f32 most = std::min(std::max(gun->GetYawLimit(), 0.0f), kPi / 4);
    const Vector3 ahead = ToWorld(gun->GetHomeRotation(), {std::sin(RandomFloatInRange(-most, most)), 0, 1});
    return gun->GetPosition() + kWorldUp * kHeight + ahead * kRange;
}

Vector3 GetPlaceBehindGun(Controller &controller)
{
    constexpr f32 kBehind = 1.5f; // metres
    const TurretClient *gun = FindGun(controller);
    return gun ? gun->GetPosition() - gun->GetHomeRotation().GetForward() * kBehind : Vector3();
}

void AnswerNo(Controller &, TypedValue &outValue)
{
    outValue.AssignBoolValue(false);
}

/// Makes all members of its squad disengage.
void DisengageSquad(const Controller &controller)
{
    const Squad *squad = GetActorSquad(controller.GetActor());
    for (const SquadMember &member : squad ? squad->GetMembers() : Span<const SquadMember>())
    {
        const Actor *actor = FindActor(member.mEntity);
        if (Controller *mind = actor ? GetCharacterMind(*actor) : nullptr)
        {
            mind->mMemory.mIsEngaged = false;
        }
    }
}

/// A row for a field that is stored as it was written.
#define FIELD(key, field, Kind)                                                                                        \
    {                                                                                                                  \
        key, [](Controller &c, TypedValue &out) { out.Assign##Kind##Value(c.mMemory.field); },                         \
            [](Controller &c, const TypedValue &value) { return value.Get##Kind##Value(c.mMemory.field); }             \
    }

constexpr Property kProperties[] = {
    // Target
    {MindProperty::kTarget,
     [](Controller &c, TypedValue &out) { out = MakeEntityRefValue(c.GetCurrentTargetId(), kActorClass); }},
    {MindProperty::kBelievedPlace,
     [](Controller &c, TypedValue &out) { out.AssignVector3Value(Focus(c).mPerceivedPosition); }},
    {0xBA73B1EB, [](Controller &c, TypedValue &out) { out.AssignIntValue(i32(Focus(c).mSerial)); }},
    {0xD9297A46,
     [](Controller &c, TypedValue &out)
     { out.AssignFloatValue(c.GetFocus() ? gFrameTimer.mGameClock - Focus(c).mAge : 1e30f); }},
    {0x1E4CF8D8,
     [](Controller &c, TypedValue &out) {
         out.AssignEnumValue({u32(Focus(c).mOrigin), 0x3A133CB4});
     }},
    {MindProperty::kSeenKind,
     [](Controller &c, TypedValue &out) { ReadKind(c, PerceptionOrigin::Seen, PropertyType::kSeenKind, out); }},
    {0xD1C0A53A,
     [](Controller &c, TypedValue &out) { ReadKind(c, PerceptionOrigin::Heard, PropertyType::kHeardKind, out); }},
    {0x86F8ED0A, [](Controller &c, TypedValue &out) { ReadKind(c, PerceptionOrigin::Touched, 0x828A3CF7, out); }},
    FIELD(0xDE3B92CC, mScriptedTarget, EntityRef),

    // Hearing
    {0x707E09F1, [](Controller &c, TypedValue &out) { out.AssignIntValue(GetBearableShots(c)); }},
    {0x89E571D5, [](Controller &c, TypedValue &out) { out.AssignFloatValue(GetPressure(c)); }},
    {0xB5EC943F, [](Controller &c, TypedValue &out) { out.AssignVector3Value(GetYoungestNoise(c)); }},
    {0x6AD66ECC, [](Controller &c, TypedValue &out) { out.AssignBoolValue(Trace(c).mEntity != kNoEntity); }},
    {0x75AF3805, [](Controller &c, TypedValue &out) { out.AssignVector3Value(Trace(c).mPerceivedPosition); }},
    {0xE13C00A3, [](Controller &c, TypedValue &out) { out.AssignFloatValue(Trace(c).mAge); }},

    // Body
    {0x30F4E5D2,
     [](Controller &c, TypedValue &out) {
         out.AssignEnumValue({GetWeaponClass(c), 0xE03CC082});
     }},
    {0x655D70CC, [](Controller &c, TypedValue &out) { out.AssignFloatValue(GetWayLeft(c)); }},
    {MindProperty::kHelps,
     [](Controller &c, TypedValue &out) { out.AssignBoolValue(c.GetActor().mPartner != kNoEntity); }},
    {MindProperty::kPlaceBesidePartner,
     [](Controller &c, TypedValue &out) { out.AssignVector3Value(GetPlaceBesidePartner(c, false)); }},
    {0xD5F35748, [](Controller &c, TypedValue &out) { out.AssignVector3Value(GetPlaceBesidePartner(c, true)); }},
    {0x8D377AFE, [](Controller &c, TypedValue &out) { out.AssignBoolValue(FindHeldItem(c) != nullptr); }},
    {0x56A54F77,
     [](Controller &c, TypedValue &out)
     { out.AssignVector3Value(FindHeldItem(c) ? FindHeldItem(c)->GetPosition() : Vector3()); }},
    // True while an animation plays that the mind itself has requested.
    {0x1C3F9D8B, [](Controller &c, TypedValue &out) { out.AssignBoolValue(c.GetAnimationTimeLeft() > 0); }},
    {0x300AE79A,
     [](Controller &c, TypedValue &out)
     { out.AssignFloatValue(GetBlueprintFloat(FindAiBlueprint(c), 0xF6B09A10, 20)); }},

    // Mood
    {MindProperty::kAwareness,
     [](Controller &c, TypedValue &out) {
         out.AssignEnumValue({u32(c.GetAwareness()), PropertyType::kAwareness});
     },
     [](Controller &c, const TypedValue &value)
     {
         EnumValue awareness;
         const bool isRight = value.GetEnumValue(awareness);
         c.SetAwareness(isRight ? Awareness(awareness.mValue & 3) : c.GetAwareness());
         return isRight;
     }},
    {0x3F5C3A03,
     [](Controller &c, TypedValue &out) { out.AssignBoolValue(c.mMemory.mIsEngaged); },
     [](Controller &c, const TypedValue &value)
     {
         const bool was = c.mMemory.mIsEngaged;
         const bool isRight = value.GetBoolValue(c.mMemory.mIsEngaged);
         if (was && !c.mMemory.mIsEngaged)
         {
             DisengageSquad(c);
         }
         return isRight;
     }},

    {0x79C4D9D5, [](Controller &c, TypedValue &out) { out.AssignBoolValue(IsTargetInReach(c)); }},
    {0x74C39176, [](Controller &c, TypedValue &out) { out.AssignBoolValue(c.GetActor().mFlags.mIsInMarkup); }},
    {0x8C737B49, // write-only: its squad notes the place
     [](Controller &, TypedValue &out) { out = MakeEntityRefValue(kNoEntity, Node::kClass); },
     [](Controller &c, const TypedValue &value)
     {
         EntityRefValue noted;
         Squad *squad = value.GetEntityRefValue(noted) ? GetActorSquad(c.GetActor()) : nullptr;
         if (squad && squad->IsKindOf(InfantrySquad::kClass))
         {
             static_cast<InfantrySquad *>(squad)->NoteEntity(noted.mEntity);
         }
         return squad != nullptr;
     }},

    {MindProperty::kNextFlankNode,
     [](Controller &c, TypedValue &out)
     { out = MakeEntityRefValue(c.mTacticalPath.GetCurrent(), TacticalNode::kClass); }},

    // Orders from squads and scripts
    {MindProperty::kRoleNow,
     [](Controller &c, TypedValue &out) { out.AssignEnumValue(c.mMemory.mMode); },
     [](Controller &c, const TypedValue &value)
     {
         const u32 before = c.mMemory.mMode.mValue;
         const bool isRight = WriteMode(c.mMemory.mMode, value);
         c.mMemory.mHasModeChanged |= before != c.mMemory.mMode.mValue;
         return isRight;
     }},
    FIELD(MindProperty::kIsRoleNew, mHasModeChanged, Bool),
    {MindProperty::kRole,
     [](Controller &c, TypedValue &out)
     {
         constexpr u32 kScripted = 1;
         const bool isScripted = c.mMemory.mScriptedTarget.mEntity != kNoEntity;
         out.AssignEnumValue(isScripted ? EnumValue{kScripted, PropertyType::kSquadRole} : c.mMemory.mDefaultMode);
     },
     [](Controller &c, const TypedValue &value) { return WriteMode(c.mMemory.mDefaultMode, value); }},
    FIELD(0x29E3E387, mTarget, EntityId),
    {MindProperty::kGivenTarget,
     [](Controller &c, TypedValue &out)
     {
         const EntityId scripted = c.mMemory.mScriptedTarget.mEntity;
         out.AssignEntityIdValue(scripted != kNoEntity ? scripted : c.mMemory.mFallbackTarget);
     },
     [](Controller &c, const TypedValue &value) { return value.GetEntityIdValue(c.mMemory.mFallbackTarget); }},
    FIELD(0x06D5A99C, mPointA, Vector3),
    FIELD(MindProperty::kGivenTargetPlace, mPointB, Vector3),

    // Notes of trees
    FIELD(MindProperty::kChosenCover, mCover[0], EntityRef),
    FIELD(MindProperty::kCover, mCover[1], EntityRef),
    FIELD(0x3AD76D31, mSniperPoints[0], EntityRef),
    FIELD(MindProperty::kSniperPoint, mSniperPoints[1], EntityRef),
    {0xA0B7B63F,
     [](Controller &c, TypedValue &out)
     {
         out.AssignBoolValue(c.mMemory.mPendingSniperPoint != kNoEntity &&
                             c.mMemory.mSniperPoints[1].mEntity != kNoEntity);
     }},
    {0x8A12F531, [](Controller &c, TypedValue &out) { out.AssignBoolValue(IsGunFree(c)); }},
    {0xA5729363, [](Controller &c, TypedValue &out) { out.AssignBoolValue(IsGunBusy(c)); }},
    {0x2E021CAE,
     [](Controller &c, TypedValue &out)
     { out.AssignVector3Value(FindGun(c) ? FindGun(c)->GetPosition() : Vector3()); }},
    {0x90294B33, [](Controller &c, TypedValue &out) { out.AssignVector3Value(GetGunWatchPoint(c)); }},
    {0x96568023, [](Controller &c, TypedValue &out) { out.AssignVector3Value(GetPlaceBehindGun(c)); }},
    {0xE6AD1907,
     [](Controller &c, TypedValue &out) { out = MakeEntityRefValue(c.mMemory.mTurret, 0x8018); },
     [](Controller &c, const TypedValue &value)
     {
         EntityRefValue turret;
         const bool isRight = value.GetEntityRefValue(turret);
         c.mMemory.mTurret = isRight ? turret.mEntity : c.mMemory.mTurret;
         return isRight;
     }},
    FIELD(0xBA36FA59, mAsset, AssetRef),

    // Queried by trees but never set
    {0x5071203F, AnswerNo},
    {0x63578C9B, AnswerNo},
    {0x85359C8E, AnswerNo},
    {0xBCAAA182, AnswerNo},
    {0xE3841848, AnswerNo},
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

bool CharacterAiController::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    // These two depend on the query.
    constexpr NameHash kShots = 0x62914930, kRecordState = 0x44B2F565;
    if (key == kShots)
    {
        outValue.AssignIntValue(i32(CountShots(*this, query)));
        return true;
    }
    if (key == kRecordState)
    {
        outValue.AssignEnumValue({GetRecordState(*this, query), 0x022DF815});
        return true;
    }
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
    const auto isAlarmed = [](Awareness how) { return how == Awareness::Fighting || how == Awareness::Searching; };
    if (!isAlarmed(awareness))
    {
        mMemory.mIsEngaged = false;
    }
    else if (!isAlarmed(mAwareness))
    {
        mMemory.mIsEngaged = true;
    }
    if (awareness == Awareness::Calm && mAwareness != Awareness::Calm)
    {
        PlayAiSpeech(GetActor(), AiSpeech::kCalmsDown);
    }
    mAwareness = GetActor().GetPosture() == Posture::Down ? Awareness::Calm : awareness;
    GetActor().mAlertness = u32(mAwareness); // shown by its body
}
}
