#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"

namespace Kovra
{
static Actor *FindNearestEnemy(const Actor &self, bool playersOnly)
{
    Actor *nearest = nullptr;
    f32 least = 1e30f;
    for (Actor *other : GetActors())
    {
        const Vector3 way = other->GetPosition() - self.GetPosition();
        if (other->IsActive() && other->GetTeam() != self.GetTeam() && other->GetHealth() > 0 &&
            (!playersOnly || other->mPlayer != kNoEntity) && Dot3(way, way) < least)
        {
            nearest = other;
            least = Dot3(way, way);
        }
    }
    return nearest;
}

/// Acts as if the character had just heard the nearest enemy, or had seen him if it is searching.
void CharacterPerceptionBrain::AcquireNearestTarget(bool playersOnly)
{
    constexpr f32 kEyeHeight = 1.2f, kStepHeight = 1.7f; // metres
    mController.mMemory.mIsEngaged = false;
    const Actor *enemy = FindNearestEnemy(GetActor(), playersOnly);
    if (!enemy)
    {
        return;
    }
    const Awareness awareness = mController.GetAwareness();
    const bool isSeen = awareness == Awareness::Searching;
    const bool isStep = awareness == Awareness::Suspicious;
    const u32 kind = isSeen ? SeenKind::kAlive : isStep ? StimulusKind::kNoise : StimulusKind::kShot;
    PerceptionComponent &component = isSeen ? static_cast<PerceptionComponent &>(mSeen) : mHeard;
    PerceptionRecord *known = isSeen ? mSeen.FindRecord(enemy->GetId()) : mHeard.FindRecord(enemy->GetId(), kind);
    PerceptionRecord *record = known ? known : component.AddRecord({.mEntity = enemy->GetId()});
    if (record)
    {
        record->mClass = enemy->GetClassId();
        record->mKind = kind;
        record->mAge = record->mAgeB = record->mScore = 0;
        record->mAgeC = 1e30f;
        record->mCountdown = PerceptionRecord::kNotCounting;
        record->mState = isSeen ? PerceptionState::Remembered : PerceptionState::Perceived;
        record->mIsPreferred = PrefersEntity(enemy->GetId());
        record->mSourcePosition = enemy->GetPosition();
        const f32 height = isSeen ? kEyeHeight : isStep ? kStepHeight : 0;
        record->mPerceivedPosition = record->mSourcePosition + kWorldUp * height;
        record->mDirection = record->mSourcePosition - GetActor().GetPosition();
        record->mDistance = NormaliseVector3(record->mDirection);
        if (!isStep)
        {
            ShareWithSquad(*record);
        }
    }
    Update(0);
}
}
