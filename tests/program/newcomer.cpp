#include "tests/program/newcomer.h"

#include "ai/navigation/nav_filter.h"
#include "ai/navigation/nav_graph.h"
#include "data/fort/fort_objectives.h"
#include "entity/classes/objectives/objective_marker.h"
#include "entity/core/class_instance_table.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/objective_markers.h"
#include "frontend/hud/objective_panel.h"
#include "frontend/hud/prompts.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/players.h"
#include "game/moves/player/player_controller.h"
#include "game/moves/player/player_object.h"
#include "game/weapons/item.h"
#include "gui/core/page_registry.h"
#include "render/core/view.h"
#include "scenes/cutscene_registry.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <queue>

namespace Kovra
{
static constexpr f32 kNever = -1;
static constexpr f32 kNoWay = 1e9f; // metres

/// Returns whether the sign itself is on the screen, rather than an arrow or nothing.
static bool IsSignShown(const ObjectiveMarkerClient &marker)
{
    const GUIObject *area = FindGUIObject(HashNameContinue(HashName(Names::kHUDPage), ".PlaceSigns"));
    return area && FindSignPlace(*area, marker.GetPosition()).mIsSeen;
}

static f32 GetYaw(const Vector3 &direction)
{
    return std::atan2(direction.x, direction.z);
}

namespace
{
/// The ground that he has seen.
struct KnownGround : NavQueryFilter
{
    explicit KnownGround(const std::vector<f32> &seenTimes) : mSeenTimes(&seenTimes) { mLinkMask = 0xffff; }

    bool AcceptNode(const NavNode &node) const override
    {
        return (*mSeenTimes)[GetNavNodeIndex(node)] != kNever && NavQueryFilter::AcceptNode(node);
    }
    NavQueryFilter *Clone() const override { return new (std::nothrow) KnownGround(*this); }
    /// Returns whether he could walk there and hasn't seen it yet.
    bool IsNew(const NavNode &node) const
    {
        return (*mSeenTimes)[GetNavNodeIndex(node)] == kNever && NavQueryFilter::AcceptNode(node);
    }

    const std::vector<f32> *mSeenTimes;
};
}

/// Returns the distances from a node over known ground to all others, in metres, or kNoWay.
static std::vector<f32> MeasureWays(u16 start, const KnownGround &known)
{
    std::vector<f32> lengths(GetNavNodeCount(), kNoWay);
    std::priority_queue<std::pair<f32, u16>> open; // the nearest first, as lengths are negative
    const auto reach = [&](u16 node, f32 length)
    {
        if (length < lengths[node])
        {
            lengths[node] = length;
            open.push({-length, node});
        }
    };
    reach(start, 0);
    while (!open.empty())
    {
        const auto [length, node] = open.top();
        open.pop();
        if (-length > lengths[node])
        {
            continue;
        }
        for (const NavLink &link : GetNavNode(node)->GetLinks())
        {
            const NavNode &next = *GetNavNode(link.mTarget);
            if (known.AcceptLink(link) && known.AcceptNode(next))
            {
                reach(link.mTarget, Length3(next.mPosition - GetNavNode(node)->mPosition) - length);
            }
        }
    }
    return lengths;
}

/// Returns a node from which he can continue to ground that he hasn't seen yet, or null.
static const NavNode *FindNextNode(const NavNode &node, const KnownGround &known)
{
    for (const NavLink &link : node.GetLinks())
    {
        const NavNode &next = *GetNavNode(link.mTarget);
        if (known.AcceptLink(link) && known.IsNew(next))
        {
            return &next;
        }
    }
    return nullptr;
}

Newcomer::Newcomer(GameDriver &game, const FighterSkill &skill, Device device, std::vector<FighterPost> posts)
    : Fighter(game, skill, std::move(posts)), mDevice(device), mSeenTimes(GetNavNodeCount(), kNever)
{
}

// Sight

void Newcomer::SeeGround()
{
    constexpr f32 kFarthest = 60, kFeel = 1.6f, kInterval = 0.25f;
    if (mTime < mGroundTime + kInterval)
    {
        return;
    }
    mGroundTime = mTime;
    const RenderView &view = GetCurrentView();
    for (u32 i = 0; i < GetNavNodeCount(); ++i)
    {
        const Vector3 ground = GetNavNode(i)->mPosition + kWorldUp * 0.25f;
        const bool isNear = Length3(ground - GetPlace()) < kFeel;
        if (isNear || (Length3(ground - view.mPosition) < kFarthest && view.CanSee(ground) &&
                       (mSeenTimes[i] == kNever || mTime > mSeenTimes[i] + 5) && IsClear(view.mPosition, ground)))
        {
            mSeenTimes[i] = mTime;
        }
    }
}

void Newcomer::WatchSigns()
{
    std::map<EntityId, Sign> signs;
    for (const ObjectiveClient *objective : GetObjectiveList())
    {
        const ObjectiveContent &content = objective->GetContent();
        for (u32 i = 0; content.mState == ObjectiveState::Ready && i < content.mMarkers.GetCount(); ++i)
        {
            const EntityId id = content.mMarkers[i];
            const ObjectiveMarkerClient *marker = GetObjectiveMarkerClients().FindClassInstance(id);
            if (marker && marker->IsActive() && (!marker->mHasVolume || objective->GetChosenMarker() == id))
            {
                const auto known = mSigns.find(id);
                Sign &sign = signs[id] = known != mSigns.end() ? known->second : Sign{objective->GetId(), mTime};
                sign.mIsRead |= GetObjectivePanel().IsFlashing() && IsSignShown(*marker);
            }
        }
    }
    mSigns = std::move(signs);
}

/// Returns the newest sign that makes sense to him, and of several the nearest. Null if none is on the screen.
const ObjectiveMarkerClient *Newcomer::FindSign() const
{
    const ObjectiveMarkerClient *best = nullptr;
    f32 most = 0;
    for (const auto &[id, sign] : mSigns)
    {
        const ObjectiveMarkerClient *marker = GetObjectiveMarkerClients().FindClassInstance(id);
        const bool isSeen = id == mSign || GetObjectivePanel().IsFlashing() || IsSignShown(*marker);
        const f32 distance = Length3(marker->GetPosition() - GetPlace());
        const f32 worth = sign.mSince + (id == mSign ? 0.01f : 0) - distance / 1e4f;
        if (isSeen && (!sign.mIsRead || MakesSense(sign.mObjective)) && (!best || worth > most))
        {
            most = worth;
            best = marker;
        }
    }
    return best;
}

EntityId Newcomer::GetTask() const
{
    const auto sign = mSigns.find(mSign);
    return sign == mSigns.end() ? kNoEntity : sign->second.mObjective;
}

static bool IsOffered(PromptId id)
{
    for (u32 i = 0; const HUDPrompt *prompt = GetHUDPrompts().GetAction(i); ++i)
    {
        if (prompt->mId == id)
        {
            return true;
        }
    }
    return false;
}

/// Also true if he is already holding the key.
bool Newcomer::IsAskedToHold() const
{
    return gHUD.mShowsSearch || (IsOffered(PromptId::UseTrigger) && Length3(mSignPlace - GetPlace()) < 6);
}

void Newcomer::Jump(PromptId offer)
{
    if (mTime > mClimbTime + 2 && IsOffered(offer))
    {
        mClimbTime = mTime;
        Note("climbs");
        Press(kKeySpace);
    }
}

// Movement

std::vector<Vector3> Newcomer::PlanWay(const Vector3 &goal) const
{
    if (mWalksOn)
    {
        return {};
    }
    const KnownGround known(mSeenTimes);
    NavQueryFilter all;
    all.mLinkMask = 0xffff;
    const u16 start = FindNearestNavNode(GetPlace(), known), end = FindNearestNavNode(goal, all);
    if (start == kNoNavNode || end == kNoNavNode)
    {
        return {};
    }
    const std::vector<f32> lengths = MeasureWays(start, known);
    u16 best = end;
    const NavNode *beyond = nullptr;
    if (lengths[end] == kNoWay)
    {
        // An object may stand there. A place beside it is good enough, but not his own if he only sees it from there.
        constexpr f32 kBeside = 2;
        f32 nearest = 5;
        for (u16 i = 0; i < lengths.size(); ++i)
        {
            const Vector3 left = goal - GetNavNode(i)->mPosition;
            constexpr f32 kStep = 1.5f; // as high as a lorry's bed, and lower than a floor
            const f32 distance = std::hypot(left.x, left.z) + 3 * std::max(std::fabs(left.y) - kStep, 0.0f);
            if (lengths[i] < kNoWay && distance < nearest && (i != start || distance < kBeside) &&
                IsClear(GetNavNode(i)->mPosition + kWorldUp, goal + kWorldUp))
            {
                nearest = distance;
                best = i;
            }
        }
    }
    if (best == end && lengths[end] == kNoWay)
    {
        // Chooses a place from which he can see further, preferably towards the goal.
        f32 least = kNoWay;
        for (u16 i = 0; i < lengths.size(); ++i)
        {
            const NavNode &node = *GetNavNode(i);
            const Vector3 left = goal - node.mPosition;
            const f32 worth = lengths[i] + 1.5f * Length3(left) + 1.5f * std::fabs(left.y);
            const NavNode *next = worth < least ? FindNextNode(node, known) : nullptr;
            if (next)
            {
                least = worth;
                best = i;
                beyond = next;
            }
        }
    }
    std::vector<Vector3> way = FindWay(GetPlace(), GetNavNode(best)->mPosition, known);
    if (beyond)
    {
        way.push_back(beyond->mPosition); // where he stands he may not see it
    }
    return way;
}

/// Looks at places that he has never seen, or not for the longest time.
void Newcomer::Search(const Vector3 &middle, f32 radius)
{
    NavQueryFilter all;
    const u16 there = FindNearestNavNode(mSearched, all);
    if (mIsSearching && there != kNoNavNode && mSeenTimes[there] < mTime - 3 && Length3(mSearched - GetPlace()) > 0.8f)
    {
        Use(mSearched, 0.4f, false);
        return;
    }
    const KnownGround known(mSeenTimes);
    const u16 start = FindNearestNavNode(GetPlace(), known);
    if (start == kNoNavNode)
    {
        return;
    }
    const std::vector<f32> lengths = MeasureWays(start, known);
    f32 most = -kNoWay;
    for (u32 i = 0; i < lengths.size(); ++i)
    {
        const Vector3 &place = GetNavNode(i)->mPosition;
        constexpr f32 kCurious = 1000; // what lies beyond comes first, and the nearest of it
        const f32 worth = FindNextNode(*GetNavNode(i), known) ? kCurious - lengths[i] - 2 * Length3(place - middle)
                                                              : mTime - mSeenTimes[i] - 1.5f * lengths[i];
        if (lengths[i] < kNoWay && Length3(place - middle) < radius && worth > most)
        {
            most = worth;
            mSearched = place;
        }
    }
    mIsSearching = true;
    Use(mSearched, 0.4f, false);
}

/// Returns the ground below a sign, which hangs in the air.
static Vector3 FindGround(const Vector3 &sign)
{
    Vector3 best = sign;
    f32 least = kNoWay;
    for (u32 i = 0; i < GetNavNodeCount(); ++i)
    {
        const Vector3 way = GetNavNode(i)->mPosition - sign;
        const f32 distance = Length3(way) + std::hypot(way.x, way.z);
        if (way.y > -0.2f && distance < least)
        {
            least = distance;
            best = GetNavNode(i)->mPosition;
        }
    }
    return best;
}

void Newcomer::ChooseSign()
{
    WatchSigns();
    if (const ObjectiveMarkerClient *sign = FindSign())
    {
        if (sign->GetId() != mSign)
        {
            const Vector3 place = sign->GetPosition();
            char text[64];
            std::snprintf(text,
                          sizeof text,
                          "follows the sign at (%.0f %.0f %.0f)",
                          double(place.x),
                          double(place.z),
                          -double(place.y));
            Note(text);
            mIsSearching = mHasReachedSign = false;
        }
        mSign = sign->GetId();
        mSignPlace = sign->GetPosition();
    }
}

void Newcomer::FollowSign()
{
    const Vector3 left = mSignPlace - GetPlace();
    mHasReachedSign = mHasReachedSign || (std::hypot(left.x, left.z) < 1.5f && std::fabs(left.y) < 3);
    const Objective *task = GetObjectives().FindClassInstance(GetTask());
    if (mHasReachedSign && task && task->IsTimerRunning())
    {
        // He has reached the place that he must hold.
        Use(GetPlace(), 1, false);
        mIsAtPost = true;
        return;
    }
    if ((!mSigns.count(mSign) || mHasReachedSign) && mTime > mAskTime + 6)
    {
        mAskTime = mTime;
        ++mAsked;
        Note("asks where to go");
        Press(kKeyTab);
    }
    if (mHasReachedSign)
    {
        Search(mSignPlace, 7);
        return;
    }
    Use(FindGround(mSignPlace), 1, false);
}

static bool IsReady(u32 id)
{
    const Objective *objective = GetObjectives().FindClassInstance(id);
    return objective && objective->mContent.mState == ObjectiveState::Ready;
}

bool Newcomer::DoAsTold()
{
    if (!IsReady(HoldLampObjective) || !GetObjectives().FindClassInstance(HoldLampObjective)->IsTimerRunning())
    {
        return false;
    }
    Fighter::Plan();
    return true;
}

bool Newcomer::IsToldToHunt() const
{
    return IsReady(ClearYardObjective);
}

/// Attacks an enemy that he has seen. Returns false if there is none.
bool Newcomer::Hunt()
{
    const Actor *nearest = nullptr;
    for (const auto &[id, seen] : mSeen)
    {
        const Actor *actor = FindActor(id);
        if (actor && actor->GetHealth() > 0 && seen.mLast >= 0 && mTime < seen.mLast + 20 &&
            (!nearest || Length3(actor->GetPosition() - GetPlace()) < Length3(nearest->GetPosition() - GetPlace())))
        {
            nearest = actor;
        }
    }
    if (nearest)
    {
        Use(nearest->GetPosition(), CanSee(*nearest) ? 12 : 2, false);
    }
    return nearest;
}

/// Returns false if he has enough, or sees none nearby.
bool Newcomer::TakeRounds(f32 farthest)
{
    if (!FetchRounds(farthest))
    {
        return false;
    }
    if (IsOffered(PromptId::TakeThing))
    {
        Use(GetPlace(), 1, true);
    }
    return true;
}

void Newcomer::Plan()
{
    SeeGround();
    if (mHasGoal && GetPlace().y - mGoal.y > 1)
    {
        Jump(PromptId::Climb); // what he wants is higher up
    }
    if ((mWay.empty() || mWalksOn) && mTime > mPlanTime + 0.4f)
    {
        mPlanTime = -10;
    }
    ChooseSign();
    mIsAtPost = mWalksOn = false;
    if (DoAsTold())
    {
        return;
    }
    mHasMark = false;
    constexpr f32 kInReach = 9; // metres: he takes these in a fight, too
    const bool isCalm = mTime > mLastSeenTime + 3;
    if (IsAskedToHold())
    {
        Use(GetPlace(), 1, true);
    }
    else if (mTakesRounds && (isCalm ? TakeRounds() : !HasRifleRounds() && TakeRounds(kInReach)))
    {
    }
    else if (!IsToldToHunt() || !Hunt())
    {
        FollowSign();
    }
}

// Input

namespace
{
struct PadKey
{
    u32 mKey, mCode;
};
}

void Newcomer::SendKey(u32 key, bool isDown)
{
    if (mDevice != Device::Pad)
    {
        Fighter::SendKey(key, isDown);
        return;
    }
    constexpr PadKey kKeys[] = {{'E', kPadX},
                                {'R', kPadX},
                                {'C', kPadB},
                                {'G', kPadRightShoulder},
                                {'F', kPadRight},
                                {'1', kPadY},
                                {'2', kPadY},
                                {'3', kPadY},
                                {kKeyTab, kPadBack},
                                {kKeyLeftShift, kPadLeftStick},
                                {kKeySpace, kPadA}};
    const auto findCode = [&](u32 wanted)
    {
        const auto pair = std::find_if(
            std::begin(kKeys), std::end(kKeys), [&](const PadKey &candidate) { return candidate.mKey == wanted; });
        return pair == std::end(kKeys) ? kNoInput : pair->mCode;
    };
    const u32 code = findCode(key);
    // A button with two functions stays pressed while he wants one of them.
    const bool isWanted =
        isDown || std::any_of(mKeys.begin(),
                              mKeys.end(),
                              [&](const auto &other) { return other.second && findCode(other.first) == code; });
    if (code != kNoInput)
    {
        mGame.FeedPad(code, isWanted ? 1 : 0);
    }
}

void Newcomer::SendButton(u32 button, bool isDown)
{
    if (mDevice != Device::Pad)
    {
        Fighter::SendButton(button, isDown);
        return;
    }
    constexpr u32 kCodes[] = {kPadRightTrigger, kPadLeftTrigger, kPadRightStick};
    mGame.FeedPad(kCodes[button], isDown ? 1 : 0);
}

/// A pad has one button for all weapons. To skip one he taps it twice.
void Newcomer::TakeWeapon(u32 gun)
{
    if (mDevice != Device::Pad)
    {
        Fighter::TakeWeapon(gun);
        return;
    }
    const ActorClient &me = *FindLocalPlayerActor();
    const Item *wanted = me.GetInventoryWeapon(gun), *now = me.GetCurrentWeapon();
    const NameHash pending = me.GetPlayerController()->mPendingWeapon;
    const NameHash chosen = pending || !now ? pending : now->GetId();
    if (wanted && chosen != wanted->GetId() && mTime > mSwitchTime + (pending ? 0.15f : 1.5f))
    {
        mSwitchTime = mTime;
        Press('1');
    }
}

/// Moves the stick with the speed of a thumb. The codes for up, down, left and right follow each other.
void Newcomer::PushStick(u32 upCode, const Vector2 &wanted, Vector2 &stick)
{
    constexpr f32 kFastest = 9 * kFrame;
    const Vector2 way = wanted - stick;
    const f32 length = std::hypot(way.x, way.y);
    stick = length > kFastest ? stick + way * (kFastest / length) : wanted;
    // One half of an axis is enough for both directions.
    mGame.FeedPad(stick.y < 0 ? upCode : upCode + 1, std::min(std::fabs(stick.y), 1.0f));
    mGame.FeedPad(stick.x < 0 ? upCode + 2 : upCode + 3, std::min(std::fabs(stick.x), 1.0f));
}

void Newcomer::Walk(const Vector3 &way, bool isSprinting)
{
    // He can see where the ground ends.
    const Vector3 direction = mWay.empty() && !mWalksOn && !IsFree(way) ? Vector3() : way;
    if (mDevice != Device::Pad)
    {
        Fighter::Walk(direction, isSprinting);
        return;
    }
    const bool isWalking = Length3(direction) > 0.01f;
    const ActorClient &me = *FindLocalPlayerActor();
    const f32 side = GetYaw(direction) - GetYaw(me.GetAimDirection());
    PushStick(kPadLeftStickUp, isWalking ? Vector2{std::sin(side), -std::cos(side)} : Vector2(), mLeftStick);
    // One press makes him sprint until he stops.
    const bool wantsSprint = isWalking && isSprinting && std::cos(side) > 0.9f;
    Hold(kKeyLeftShift, wantsSprint && me.GetSpeedClass() != SpeedClass::Sprint && !mKeys[kKeyLeftShift]);
}

/// Learns from the last frame how far his input turns the view.
void Newcomer::LearnPace()
{
    const ActorClient &me = *FindLocalPlayerActor();
    const Vector3 look = me.GetAimDirection();
    const f32 turned = std::remainder(GetYaw(look) - GetYaw(mLookBefore), 2 * kPi);
    const f32 least = mDevice == Device::Pad ? 0.5f : 8;
    f32 &pace = mPaces[i32(me.GetPlayerController()->mViewMode)];
    if (pace == 0)
    {
        pace = mDevice == Device::Pad ? 2 : 0.002f;
    }
    if (std::fabs(mSent.x) > least && turned * mSent.x > 0)
    {
        const f32 now = std::fabs(turned / mSent.x) / (mDevice == Device::Pad ? std::fabs(mSent.x) * kFrame : 1);
        pace += 0.2f * (std::clamp(now, pace / 2, pace * 2) - pace);
    }
    mLookBefore = look;
}

void Newcomer::Turn(f32 yaw, f32 pitch)
{
    const f32 pace = mPaces[i32(FindLocalPlayerActor()->GetPlayerController()->mViewMode)];
    constexpr f32 kClumsiness = 0.08f;
    const Vector2 turn = Vector2{yaw, pitch} * (1 + Draw(kClumsiness));
    if (mDevice == Device::Pad)
    {
        // The turn grows with the square of the deflection.
        const f32 rate = std::hypot(turn.x, turn.y) / kFrame;
        const f32 push = std::min(std::sqrt(rate / pace), 1.0f);
        mWanted = rate > 0 ? turn * (push / (rate * kFrame)) : Vector2();
        return;
    }
    const Vector2 pixels = turn * (1 / pace) + mRest;
    mSent = {std::round(pixels.x), std::round(pixels.y)};
    mRest = pixels - mSent;
    FeedMouseMotion(i32(mSent.x), i32(mSent.y));
}

// Opinion

void Newcomer::Judge()
{
    const f32 walked = Length3(GetPlace() - mPlaceBefore);
    mWalked += walked < 1 ? walked : 0;
    mPlaceBefore = GetPlace();
    mQuietTime = mTarget == kNoEntity && !IsAskedToHold() ? mQuietTime + kFrame : 0;
    mLongestQuiet = std::max(mLongestQuiet, mQuietTime);
    const ThirdPersonCamera &camera = *FindLocalPlayerActor()->GetCharacterCamera();
    const Vector3 head = GetPlace() + kWorldUp * 1.6f;
    const bool isScoped = FindLocalPlayerActor()->GetPlayerController()->mViewMode == ViewMode::Scope;
    mCameraTime += !isScoped && Length3(camera.mPosition - head) < 0.7f ? kFrame : 0;
    mBlindTime += !isScoped && !IsClear(camera.mPosition, head) ? kFrame : 0;
}

std::string Newcomer::Describe() const
{
    char text[512];
    std::snprintf(text,
                  sizeof text,
                  "%.0f m on foot, longest quiet time %.0f s, asked the way %u times; camera at his neck %.1f s, "
                  "behind a wall %.1f s; bullet cameras %.0f s\n",
                  double(mWalked),
                  double(mLongestQuiet),
                  mAsked,
                  double(mCameraTime),
                  double(mBlindTime),
                  double(mBulletCamTime));
    std::string result = text;
    for (const auto &[mode, pace] : mPaces)
    {
        std::snprintf(text, sizeof text, "view %d: %.4f ", mode, double(pace));
        result += text;
    }
    return result;
}

bool Newcomer::Step()
{
    if (IsCutscenePlaying())
    {
        return mGame.Frame(kFrame);
    }
    if (IsBulletCamActive())
    {
        mBulletCamTime += kFrame;
        HoldButton(0, false);
        return mGame.Frame(kFrame);
    }
    if (FindLocalPlayerActor())
    {
        LearnPace();
        Judge();
    }
    mSent = {};
    if (mDevice == Device::Pad)
    {
        PushStick(kPadRightStickUp, std::exchange(mWanted, {}), mRightStick);
        mSent = mRightStick;
    }
    return Fighter::Step();
}
}
