#include "animation/animation_template.h"
#include "animation/character/animation_controller.h"
#include "animation/character/clip_names.h"
#include "animation/root_motion.h"
#include "core/maths/finite.h"
#include "core/maths/heading_smoother.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/locomotion/turn_in_place.h"
#include "game/moves/move_clips.h"
#include "game/moves/moves/company_moves.h"
#include "resources/blueprints/blueprint_queries.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kovra
{
static constexpr NameHash kVariants = HashName("Anim."); // a list of two digits

namespace
{
/// The clips of a move, in an order that all characters share, so that neighbours don't do the same.
struct VariantPool
{
    NameHash mMove;
    NameHash mSet; // blueprint of kClipSetCategory
    ShuffledIndexSequence mOrder;
};
}

static VariantPool sPools[] = {{HashName("Dravik2_Move_ShotReaction"), CommonClips::kShotReactions, {}},
                               {HashName("Dravik2_Move_SuspiciousReaction"), CommonClips::kSuspicions, {}},
                               {HashName("Dravik2_Move_LookAround"), CommonClips::kLooksRound, {}},
                               {HashName("Dravik2_Move_ReturnToPassive"), CommonClips::kCalmsDown, {}},
                               {HashName("Dravik2_Move_PointForward"), HashName("PointForward"), {}},
                               {MoveId::kGrenadeReaction, CommonClips::kGrenadeReactions, {}}};

/// Returns 0 if there is no data.
static NameHash DrawVariant(NameHash move)
{
    VariantPool *pool =
        std::find_if(sPools, std::end(sPools), [move](const VariantPool &p) { return p.mMove == move; });
    const Blueprint *set = pool != std::end(sPools) ? FindBlueprint(kClipSetCategory, pool->mSet) : nullptr;
    const u32 count = CountIndexedBlueprintAttributes(set, kVariants, 2);
    if (count == 0)
    {
        return 0;
    }
    if (pool->mOrder.mLength != count) // other data was loaded
    {
        InitShuffledSequence(pool->mOrder, count);
    }
    i32 chosen = NextShuffledIndex(pool->mOrder);
    if (chosen < 0)
    {
        ReseedShuffledSequence(pool->mOrder);
        chosen = NextShuffledIndex(pool->mOrder);
    }
    NameHash clip = 0;
    EnumerateIndexedAttributes(set,
                               kVariants,
                               2,
                               [&](u32 position, NameHash, const AttributeValue &value)
                               {
                                   clip = static_cast<i32>(position) == chosen ? value.mHash : clip;
                                   return static_cast<i32>(position) != chosen;
                               });
    return clip;
}

bool VariantMove::Begin(const MoveRequestView &view)
{
    const NameHash clip = GetCharacter().GetAnimationController() ? DrawVariant(GetId()) : 0;
    if (clip == 0)
    {
        return false;
    }
    SetMoveAnimation(clip);
    SetMoveAnimationBlend(0.2f, 0.2f, true);
    mAnimation.mReplacesStance = true;
    return GameMove::Begin(view);
}

/// Only another grenade reaction can interrupt it.
bool GrenadeReactionMove::CanBeInterruptedBy(const MoveRequestView &view)
{
    return !view || ReadMoveRequest<MoveRequestPayload>(view).mMove == GetId();
}

bool GrenadeReactionMove::GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const
{
    if (mLeap == Vector3())
    {
        return GameMove::GetMoveDirection(outDirection, outSpeedClass);
    }
    outDirection = mLeap;
    outSpeedClass = SpeedClass::Medium;
    return true;
}

bool GrenadeReactionMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<DirectedMoveRequest>(view);
    const Vector3 leap = {request.mValues[0], request.mValues[1], request.mValues[2]};
    const bool leaps = IsFinite(leap) && Dot3(leap, leap) > 1e-6f;
    mLeap = leaps ? leap : Vector3();
    const Vector3 local = ToLocal(GetCharacter().GetOrientation(), mLeap);
    const NameHash key = CommonClips::kGrenadeLeaps[local.z < 0][local.x < 0];
    NameHash clip =
        leaps ? GetBlueprintInt(FindBlueprint(kClipSetCategory, CommonClips::kGrenadeReactions), key, 0) : 0;
    clip = clip != 0 ? clip : DrawVariant(GetId());
    if (clip == 0)
    {
        return false;
    }
    SetMoveAnimation(clip);
    SetMoveAnimationBlend(0.2f, 0.2f, true);
    mAnimation.mReplacesStance = true;
    mPositionMode = leaps ? PositionMode::Velocity : PositionMode::Free;
    if (MotionPlace end; leaps && mAnimation.GetRoot(1, end)) // the clip leads aside: he turns until it leads there
    {
        const Matrix3 turn = MatrixFromEulerAngles({0, GetHeading(local) - GetHeading(end.mPosition), 0});
        mOrientation.Aim(QuaternionFromMatrix3(GetCharacter().GetOrientation() * turn), 0.1f, PathKind::AddsClip);
        AttachMoveOrientationTarget();
    }
    return GameMove::Begin(view);
}

bool AITurnMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<DirectedMoveRequest>(view);
    ActorClient &character = GetCharacter();
    const f32 angle = request.mValues[0];
    const NameHash clip = view ? FindTurnClip(character, angle) : 0;
    if (clip == 0)
    {
        return false;
    }
    SetMoveAnimation(clip);
    SetMoveAnimationBlend(0.2f, 0.1f, true);
    mAnimation.mReplacesStance = true;
    character.SetSpeedClass(SpeedClass::Idle);
    const f32 duration = mAnimation.GetDuration();
    mPosition.Aim(character.GetPosition(), 0.2f * duration, PathKind::Straight);
    mOrientation.Aim(QuaternionFromMatrix3(character.GetOrientation() * MatrixFromEulerAngles({0, angle, 0})),
                     duration,
                     PathKind::Straight);
    AttachMovePositionTarget();
    AttachMoveOrientationTarget();
    return GameMove::Begin(view);
}

bool SuicideMove::Begin(const MoveRequestView &view)
{
    constexpr NameHash kSet = 0x6A558EB4;
    constexpr f32 kStopTime = 0.1f, kTurnTime = 0.5f; // seconds
    const auto request = ReadMoveRequest<SuicideMoveRequest>(view);
    const NameHash clip = request.mAttribute != 0
                              ? GetBlueprintInt(FindBlueprint(kClipSetCategory, kSet), request.mAttribute, 0)
                              : request.mClip;
    if (!view || clip == 0)
    {
        return false;
    }
    SetMoveAnimation(clip);
    SetMoveAnimationBlend(0.1f, 1, true);
    if (const ActorClient *target = FindActorClient(request.mTarget); target && target != &GetCharacter())
    {
        const Vector3 place = GetCharacter().GetPosition();
        const Vector3 way = target->GetPosition() - place;
        mPosition.Aim(place, std::min(0.1f * mAnimation.GetDuration(), kStopTime), PathKind::Straight);
        mOrientation.Aim(QuaternionFromMatrix3(MatrixFromDirection({way.x, 0, way.z})),
                         std::min(0.5f * mAnimation.GetDuration(), kTurnTime),
                         PathKind::Straight);
        AttachMovePositionTarget();
        AttachMoveOrientationTarget();
    }
    return GameMove::Begin(view);
}

bool TemplateMove::Begin(const MoveRequestView &view)
{
    constexpr f32 kShortest = 0.2f; // seconds
    const auto request = ReadMoveRequest<TemplateMoveRequest>(view);
    CharacterAnimationController *controller = GetCharacter().GetAnimationController();
    const AnimTemplate *animTemplate = view ? FindAnimationTemplate(request.mTemplate) : nullptr;
    if (!controller || !animTemplate || !std::isfinite(request.mStartPhase))
    {
        return false;
    }
    const f32 whole = GetTemplateDuration(*animTemplate, controller->mState.mTags);
    const f32 phase = std::clamp(request.mStartPhase, 0.0f, 1.0f);
    const f32 duration = std::max(whole * (1 - phase), kShortest);
    mAnimation.mClip = 0; // the template plays its own clips
    controller->PlayTemplate(request.mTemplate, whole * phase);
    const bool aligns = request.mAligns && !request.mUsesOwnModes;
    mPosition.Aim(aligns ? request.mPosition : GetCharacter().GetPosition(), duration, PathKind::Straight);
    AttachMovePositionTarget();
    if (aligns)
    {
        mOrientation.Aim(NormalisedQuaternion(request.mOrientation), duration, PathKind::Straight);
        AttachMoveOrientationTarget();
    }
    if (!request.mAligns)
    {
        mPositionMode = PositionMode::Velocity; // the target only sets the duration
    }
    return GameMove::Begin(view);
}

/// Moves him as the clips do.
bool TemplateMove::GetMotionVelocity(f32 time, Vector3 &outVelocity)
{
    AnimationTree *tree = mManager.FindAnimationTree();
    outVelocity = {};
    if (tree && GetRootVelocity(*tree, outVelocity))
    {
        outVelocity = ToWorld(GetCharacter().GetOrientation(), outVelocity);
    }
    return mPosition.TickVelocity(time, outVelocity);
}

void TemplateMove::End()
{
    GameMove::End();
    if (CharacterAnimationController *controller = GetCharacter().GetAnimationController();
        controller && controller->IsPlayingTemplate())
    {
        controller->PlayTemplate(kNoTemplate, 0);
    }
}

void TemplateMove::Finish()
{
    GameMove::Finish();
    if (CharacterAnimationController *controller = GetCharacter().GetAnimationController())
    {
        controller->PlayTemplate(kNoTemplate, 0);
    }
}
}
