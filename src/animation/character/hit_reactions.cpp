#include "animation/character/hit_reactions.h"

#include "animation/character/animation_controller.h"
#include "animation/character/clip_names.h"
#include "core/maths/random.h"
#include "core/text/format.h"
#include "resources/blueprints/blueprint_queries.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kovra
{
namespace
{
constexpr u32 kLegsPriority = 512;
constexpr u32 kOtherPriority = 384;
constexpr u32 kRestPriority = 0x6000;
constexpr u32 kGroupFlags = AnimationNode::Active | AnimationNode::RemoveWhenFinished | AnimationNode::SharePose;
constexpr u32 kClipFlags = AnimationNode::Active | AnimationNode::AutomaticId | AnimationNode::RemoveOnCommand;
constexpr u32 kRootFlags = AnimationNode::RootTranslation | AnimationNode::RootRotation | AnimationNode::RootTransform;

constexpr f32 kGroupFade = 0.1f; // seconds
constexpr f32 kFadeIn = 0.1f, kFadeOut = 0.3f;
constexpr f32 kWhileShooting = 0.15f; // how much of a flinch a player shows then
constexpr f32 kWhileFlinching = 0.3f;

// Stored numbers of kinds of characters.
constexpr u32 kBig = 4, kLastStand = 6, kSpecialLegs = 7;

constexpr f32 kTrippingSpeed = 2.5f; // metres a second: who dies goes on by himself

constexpr f32 kCos45 = 0.70710678f;
constexpr f32 kHealthSteps[] = {0.2f, 0.4f, 0.6f, 0.8f};

/// A key of a blueprint, put together from its parts.
struct Key
{
    NameHash mHash;
    Key(const char *text) : mHash(HashName(text)) {}
    Key(NameHash hash) : mHash(hash) {}
    Key operator+(const char *text) const { return HashNameContinue(mHash, text); }
};
}

BodyRegion GetHitRegion(u32 zone)
{
    const auto isIn = [zone](u32 first, u32 last) { return zone >= first && zone <= last; };
    return zone > 77                                                              ? BodyRegion::None
           : isIn(0, 5) || zone == 11 || isIn(30, 32) || isIn(35, 39)             ? BodyRegion::Torso
           : zone == 9 || zone == 10 || zone == 26 || zone >= 64                  ? BodyRegion::Head
           : isIn(15, 20) || zone == 33 || zone == 34 || zone == 62 || zone == 63 ? BodyRegion::Legs
                                                                                  : BodyRegion::Arms;
}

const char *GetHitRegionName(BodyRegion region)
{
    constexpr const char *kNames[] = {"", "Torso", "Head", "Legs", "Arms"};
    return kNames[u32(region)];
}

static i32 GetVersionCount(const Blueprint *set, NameHash list)
{
    constexpr i32 kMost = 9;
    return std::clamp(GetBlueprintInteger(set, (Key(list) + ".NumberOfVersions").mHash, 1), 1, kMost);
}

static NameHash GetClipVersion(const Blueprint *set, NameHash list, i32 version)
{
    char text[16];
    FormatString(text, sizeof(text), ".Anim%d", version);
    return GetBlueprintInt(set, (Key(list) + text).mHash, 0);
}

NameHash ChooseClipVersion(const Blueprint *set, NameHash list)
{
    return GetClipVersion(set, list, RandomIntInRange(1, GetVersionCount(set, list)));
}

/// The last death animations, the latest first, so that characters who die one after the other fall differently.
static NameHash sLastDeaths[4];

void ForgetLastDeaths()
{
    std::fill(std::begin(sLastDeaths), std::end(sLastDeaths), 0);
}

/// Chooses the version that hasn't been seen for the longest time; at random if there are several.
static NameHash ChooseDeathVersion(const Blueprint *set, NameHash list)
{
    const i32 count = GetVersionCount(set, list);
    const i32 first = RandomIntInRange(0, count - 1);
    NameHash chosen = 0;
    std::ptrdiff_t longest = -1;
    for (i32 i = 0; i < count; ++i)
    {
        const NameHash clip = GetClipVersion(set, list, (first + i) % count + 1);
        const std::ptrdiff_t since =
            std::find(std::begin(sLastDeaths), std::end(sLastDeaths), clip) - std::begin(sLastDeaths);
        chosen = since > longest ? clip : chosen;
        longest = std::max(longest, since);
    }
    std::copy_backward(std::begin(sLastDeaths), std::end(sLastDeaths) - 1, std::end(sLastDeaths));
    sLastDeaths[0] = chosen;
    return chosen;
}

static Vector3 LevelDirection(Vector3 direction)
{
    direction.y = 0;
    return Normalised(direction);
}

bool CharacterAnimationController::IsFlinching() const
{
    return (mLegsFlinch && FindBlendNode(mTree, mLegsFlinch)) || (mArmsFlinch && FindBlendNode(mTree, mArmsFlinch)) ||
           (mTorsoFlinch && FindBlendNode(mTree, mTorsoFlinch));
}

/// Chooses the clip by the side on which a hit from this direction lands. swapsSides: a hit between two sides may also
/// choose the other one; running characters then stumble ahead.
NameHash CharacterAnimationController::ChooseDirectionalHitClip(const char *region, const Vector3 &direction,
                                                                bool ofDeath, bool swapsSides, bool isRunning) const
{
    const Blueprint *set = FindBlueprint(kClipSetCategory, GetClipSet(ofDeath));
    const Vector3 forward = LevelDirection(mState.mOrientation.GetForward());
    const f32 along = Dot3(direction, forward);
    const bool isLeft = direction.x * forward.z - direction.z * forward.x > 0;
    const bool isBetween = std::fabs(along) > 0.5f && std::fabs(along) < 0.8660254f;
    const bool isSwapped = swapsSides && isBetween && RandomIntInRange(0, 1) == 1;
    const bool isEnd = (std::fabs(along) > kCos45) != isSwapped;
    const bool isBack = isSwapped ? isRunning : along > 0;
    const char *side = isEnd ? (isBack ? ".BackHit" : ".FrontHit") : isLeft ? ".LeftHit" : ".RightHit";
    const NameHash list = (Key(region) + side).mHash;
    return ofDeath ? ChooseDeathVersion(set, list) : ChooseClipVersion(set, list);
}

/// Running AI characters stumble forwards, wherever they were hit.
NameHash CharacterAnimationController::ChooseLegsHitClip(const Vector3 &direction) const
{
    const Vector3 way = LevelDirection(mState.mVelocity);
    const bool isRunning = mState.mIsAiDriven && mState.mSpeed >= PoseSpeed::Medium && Dot3(way, way) > 0;
    const NameHash clip =
        ChooseDirectionalHitClip("Legs", isRunning ? -way : direction, false, mState.mIsAiDriven, isRunning);
    if (!mState.mIsInCompany)
    {
        return clip;
    }
    const Blueprint *set = FindBlueprint(kClipSetCategory, GetClipSet(false));
    bool isReplaced = false;
    EnumerateIndexedAttributes(set,
                               HashNameContinue(ClipSetKey::kLegsInCompany, ".Instead"),
                               2,
                               [&](u32, NameHash, const AttributeValue &value)
                               {
                                   isReplaced = value.mHash == clip;
                                   return !isReplaced;
                               });
    const NameHash other = isReplaced ? ChooseClipVersion(set, ClipSetKey::kLegsInCompany) : 0;
    return other != 0 ? other : clip;
}

/// Chooses the clip by the health that is left, for large characters.
NameHash CharacterAnimationController::ChooseHealthHitClip(const char *region) const
{
    const Blueprint *set = FindBlueprint(kClipSetCategory, GetClipSet(false));
    u32 percent = 20;
    for (const f32 step : kHealthSteps)
    {
        percent += mState.mHealth > step * mState.mMaximumHealth ? 20 : 0;
    }
    char text[32];
    FormatString(text, sizeof(text), ".HealthPercent.%d", percent);
    return GetBlueprintInt(set, (Key(region) + text).mHash, 0);
}

AnimationBlendNode *CharacterAnimationController::GetFlinchGroup(u32 &id, const char *name, u32 priority)
{
    AnimationBlendNode *group = id ? FindBlendNode(mTree, id) : nullptr;
    if (group)
    {
        return group;
    }
    group = AddAnimationBlendNode(mTree,
                                  HashName(name),
                                  kGroupFlags,
                                  priority,
                                  new ChildEnvelopeModifier(kGroupFade, kGroupFade, false, true, true, true));
    id = group ? group->mId : 0;
    if (group)
    {
        // Holds the first place, so that all flinches have links and fade.
        AnimationWeightModifier *link = new AnimationWeightModifier;
        link->mFlags |= AnimationWeightModifier::Layering;
        if (AnimationClipPlayer *rest = FindPlayerNode(PlayClip(kClipFlags, kRestPriority, kRestClip, link, group)))
        {
            rest->RequestFinish();
        }
    }
    return group;
}

void CharacterAnimationController::PlayFlinch(AnimationBlendNode *group, NameHash clip, f32 weight, u32 priority,
                                              f32 fadeIn, u32 rootFlags)
{
    if (group && clip != 0 && weight > 0.01f)
    {
        PlayClip(kClipFlags | AnimationNode::Overlay | rootFlags,
                 priority,
                 clip,
                 new ScaledEnvelopeModifier(weight, fadeIn, kFadeOut),
                 group);
    }
}

/// Blends the clips of both sides if the hit lands between them.
void CharacterAnimationController::PlayBlendedFlinch(AnimationBlendNode *group, const char *region,
                                                     const Vector3 &direction, f32 weight)
{
    const Vector3 forward = LevelDirection(mState.mOrientation.GetForward());
    const Vector3 side{forward.z, 0, -forward.x};
    const f32 along = Dot3(direction, forward);
    const f32 across = Dot3(direction, side);
    const bool isAlong = std::fabs(along) > kCos45;
    const Vector3 axis = isAlong ? forward * (along < 0 ? -1.0f : 1.0f) : side * (across < 0 ? -1.0f : 1.0f);
    const Vector3 rest = direction - axis * Dot3(direction, axis);
    const f32 part = std::acos(std::clamp(Dot3(direction, axis), -1.0f, 1.0f)) / (kPi / 2);
    PlayFlinch(group, ChooseDirectionalHitClip(region, axis, false, false), weight * (1 - part), kOtherPriority);
    if (part > 0.01f)
    {
        PlayFlinch(
            group, ChooseDirectionalHitClip(region, Normalised(rest), false, false), weight * part, kOtherPriority);
    }
}

/// The whole body shakes, and an AI goes more slowly for a while.
void CharacterAnimationController::PlayBodyHit(bool forced)
{
    const Blueprint *set = FindBlueprint(kClipSetCategory, GetClipSet(forced));
    const NameHash clip = ChooseClipVersion(set, ClipSetKey::kBodyHit);
    if (!forced)
    {
        ++mSlowDownCount;
        mSlowDownTime = mState.mSlowDownDuration;
    }
    if (clip == 0)
    {
        return;
    }
    if (AnimationClipPlayer *running = mBodyHitClip ? FindPlayerNode(mBodyHitClip) : nullptr)
    {
        running->Command(AnimationCommand::FinishAndRemove);
    }
    CrossFadeEnvelopeModifier *link = new CrossFadeEnvelopeModifier(kFadeIn, kFadeIn);
    link->mFlags |= AnimationWeightModifier::Layering;
    link->mPlayOnHold = true;
    mBodyHitClip = PlayClip(kClipFlags | AnimationNode::Overlay, kOtherPriority, clip, link, nullptr);
}

/// Makes hurt characters clench their hands from then on.
void CharacterAnimationController::PlayHandPoses()
{
    constexpr u32 kPriority = 256;
    const Blueprint *deaths = FindBlueprint(kClipSetCategory, GetClipSet(true));
    const Blueprint *hands = FindBlueprint(kClipSetCategory, GetBlueprintInt(deaths, ClipSetKey::kHandsPose, 0));
    for (u32 side = 0; side < 2 && hands; ++side)
    {
        RemoveAnimationNode(mHandPoses[side] ? FindPlayerNode(mHandPoses[side]) : nullptr);
        auto *link = new EnvelopeWeightModifier(kFadeIn);
        link->mFlags |= AnimationWeightModifier::Layering;
        mHandPoses[side] = PlayClip(kClipFlags | AnimationNode::Overlay | AnimationNode::Loop,
                                    kPriority,
                                    ChooseClipVersion(hands, HashName(side == 0 ? "LeftHand" : "RightHand")),
                                    link,
                                    nullptr);
    }
}

bool CharacterAnimationController::PlayHitReaction(const CharacterHit &hit, bool forced, bool fromHealth, bool isStrong)
{
    const PoseClips *entry = GetCurrentAnimationEntry();
    const BodyRegion region = GetHitRegion(hit.mZone);
    if (!entry || region == BodyRegion::None)
    {
        return false;
    }
    const Blueprint *reactions =
        FindBlueprint(kHitReactionCategory, mState.mSitsBehindWall ? kCoverReactions : entry->mHitReaction);
    if (!reactions || CollectActiveChildFlags(mTree) & ClipTag::NoFlinch)
    {
        return true;
    }
    const Vector3 direction = LevelDirection(hit.mDirection);
    const Vector3 random = LevelDirection(RandomUnitVector());
    const bool wasFlinching = IsFlinching();
    const AnimationBlendNode *shots = FindBlendNode(mTree, mOverrideLayer);
    const Key name = GetHitRegionName(region);
    const bool isShooting = shots && !shots->IsFinished() && !mState.mIsAiDriven;
    f32 weight = isShooting ? kWhileShooting : 1;
    weight *= fromHealth ? 1 : hit.mWeight * GetBlueprintFloat(reactions, (name + ".WeightModifier").mHash, 1);
    weight *= wasFlinching && !mState.mIsAiDriven ? kWhileFlinching : 1;

    const auto feels = [&](const char *part, bool otherwise)
    {
        char text[32];
        FormatString(text, sizeof(text), ".Play%sReaction", part);
        return fromHealth || otherwise || GetBlueprintBool(reactions, (name + text).mHash, false);
    };
    const auto direct = [&](const char *part)
    {
        char text[32];
        FormatString(text, sizeof(text), ".%sUseHitDirection", part);
        return fromHealth || isStrong || RandomUnitFloat() < GetBlueprintFloat(reactions, (name + text).mHash, 0);
    };
    const u32 type = mState.mCharacterType;
    const bool staggers =
        !mState.mSitsBehindWall && (type == kLastStand || type == kSpecialLegs || (mState.mIsAiDriven && type == 0));

    const auto flinch = [&](const char *part, u32 &id, const char *groupName, const Vector3 &from)
    {
        AnimationBlendNode *group = GetFlinchGroup(id, groupName, kOtherPriority);
        if (fromHealth)
        {
            PlayFlinch(group, ChooseHealthHitClip(part), weight, kOtherPriority);
        }
        else
        {
            PlayBlendedFlinch(group, part, direct(part) ? from : random, weight);
        }
    };
    if (!isStrong && !staggers && feels("Arms", false))
    {
        flinch("Arms", mArmsFlinch, "ArmsFlinchGroup", direction);
    }
    const bool hasLegsFlinch = mLegsFlinch && FindBlendNode(mTree, mLegsFlinch);
    const bool standsFree = !mState.mIsPlayerControlled && !mState.mIsMounted;
    if (!hasLegsFlinch && (staggers || (!isStrong && standsFree && feels("Legs", false))))
    {
        AnimationBlendNode *group = GetFlinchGroup(mLegsFlinch, "LegsFlinchGroup", kLegsPriority);
        const bool isMoving = mState.mIsAiDriven && mState.mSpeed != PoseSpeed::Idle;
        const NameHash clip = fromHealth ? ChooseHealthHitClip("Legs")
                              : staggers ? ChooseDirectionalHitClip("Legs", random, false, false)
                                         : ChooseLegsHitClip(direction);
        PlayFlinch(group,
                   clip,
                   1,
                   kLegsPriority,
                   isMoving && mState.mSpeed != PoseSpeed::Slow ? 0.3f : kFadeIn,
                   isMoving ? kRootFlags : 0);
    }
    if (staggers || feels("Torso", isStrong))
    {
        flinch("Torso", mTorsoFlinch, "TorsoFlinchGroup", hit.mIsLow ? -direction : direction);
    }
    if (!isStrong && feels("Head", false))
    {
        flinch("Head", mTorsoFlinch, "TorsoFlinchGroup", direction);
    }
    PlayBodyHit(forced);
    return true;
}

HitOutcome CharacterAnimationController::ReactToHit(const CharacterHit &hit, bool forced)
{
    const bool fromHealth = !forced && mState.mCharacterType == kBig;
    if (fromHealth)
    {
        bool hasCrossed = false;
        for (const f32 step : kHealthSteps)
        {
            const f32 limit = step * mState.mMaximumHealth;
            hasCrossed |= hit.mHealthBefore > limit && mState.mHealth <= limit;
        }
        const bool isSeen = hit.mShowsReaction || GetHitRegion(hit.mZone) == BodyRegion::Head;
        if (!hasCrossed && (IsFlinching() || !isSeen))
        {
            return HitOutcome::Nothing;
        }
    }
    else if ((forced && hit.mIsExplosive) || (mState.mIsAiDriven && (hit.mThrowsOver || mState.mIsHeld)))
    {
        return HitOutcome::Nothing;
    }
    const bool isStrong = hit.mIsStrong || hit.mIsExplosive || mState.mIsItemBusy;
    PlayHitReaction(hit, forced, fromHealth, isStrong);
    PlayHandPoses();
    return IsFlinching() || (mBodyHitClip && FindPlayerNode(mBodyHitClip)) ? HitOutcome::Flinches : HitOutcome::Nothing;
}

HitOutcome CharacterAnimationController::ReactToKillingHit(const CharacterHit &hit)
{
    const Blueprint *deaths = FindBlueprint(kClipSetCategory, GetClipSet(true));
    const BodyRegion region = GetHitRegion(hit.mZone);
    const bool isBig = mState.mCharacterType == kBig;
    const bool isThrown = hit.mIsExplosive || hit.mIsCharge;
    const Vector3 ahead = LevelDirection(mState.mVelocity);
    const bool isRunning = mState.mSpeed >= PoseSpeed::Medium && Length3(mState.mVelocity) > kTrippingSpeed &&
                           Dot3(ahead, mState.mOrientation.GetForward()) > kCos45;
    const bool trips = isRunning && !isThrown && !isBig && !hit.mIsOwnFault;
    const NameHash tripped = trips ? ChooseDeathVersion(deaths, ClipSetKey::kRunningDeaths) : 0;
    const NameHash clip =
        isBig             ? GetBlueprintInt(deaths, ClipSetKey::kDefault, 0)
        : hit.mIsOwnFault ? GetBlueprintInt(deaths, ClipSetKey::kFall, 0)
        : tripped != 0
            ? tripped
            : ChooseDirectionalHitClip(
                  isThrown ? "Blast" : GetHitRegionName(region), LevelDirection(hit.mDirection), true, false);
    if (clip != 0 && !hit.mThrowsOver && !mState.mIsHeld && PlayDeathClip(clip))
    {
        return HitOutcome::Dies;
    }
    if (hit.mThrowsOver)
    {
        return hit.mIsExplosive ? HitOutcome::IsThrown : HitOutcome::Collapses;
    }
    return HitOutcome::IsThrown;
}

void CharacterAnimationController::UpdateSlowDown(f32 dt)
{
    if (mSlowDownCount > 0 && !IsFlinching())
    {
        mSlowDownTime -= dt;
        mSlowDownCount = mSlowDownTime > 0 ? mSlowDownCount : 0;
    }
}
}
