#include "game/moves/locomotion/turn_in_place.h"

#include "animation/character/animation_controller.h"
#include "core/maths/scalar.h"
#include "game/characters/actor_client.h"

#include <cmath>

namespace Kovra
{
NameHash FindTurnClip(const ActorClient &character, f32 angle)
{
    const CharacterAnimationController *controller = character.GetAnimationController();
    const PoseClips *clips = controller ? controller->GetCurrentAnimationEntry() : nullptr;
    const u32 size = std::fabs(angle) < 67.5f * kDegree ? 0 : std::fabs(angle) < 135 * kDegree ? 1 : 2;
    return clips && std::isfinite(angle) ? clips->mTurnClips[2 * size + (angle < 0 ? 0 : 1)] : 0;
}

bool TurnInPlace::Start(const ActorClient &character, f32 heading, f32 angle)
{
    const CharacterAnimationController *controller = character.GetAnimationController();
    mClip.mClip = FindTurnClip(character, angle);
    mClip.mBlendTime = 0.15f;
    mClip.mBlendOutTime = 0.1f;
    mDuration = mClip.GetDuration();
    mIsTurning = mDuration > 0 && mClip.Play(&controller->GetTree(), false);
    mFrom = heading;
    mAngle = angle;
    mElapsed = 0;
    return mIsTurning;
}

f32 TurnInPlace::Update(f32 time)
{
    mElapsed += time;
    mClip.Advance(time);
    const f32 part = ClampToUnit(mElapsed / mDuration);
    mIsTurning = part < 1;
    return mFrom + mAngle * part * part * (3 - 2 * part); // eased like the steps of the clip
}

void TurnInPlace::Stop(const ActorClient &character)
{
    constexpr f32 kFade = 0.15f; // seconds
    if (const CharacterAnimationController *controller = character.GetAnimationController(); controller && mIsTurning)
    {
        mClip.Stop(controller->GetTree(), kFade);
    }
    mIsTurning = false;
}
}
