#include "tests/together/friends.h"

#include "animation/character/animation_controller.h"
#include "core/time/frame_timer.h"
#include "entity/classes/objectives/objective.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/lift.h"
#include "game/objects/pickup.h"
#include "game/objects/vehicles/vehicle.h"
#include "game/triggers/interaction_trigger.h"
#include "game/weapons/item.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <sstream>

namespace Kovra
{
void CutLine(Party &party, f32 seconds)
{
    constexpr f32 kFrame = 0.1f;
    for (const f32 loss : {1.0f, kUsualLine.mLoss})
    {
        for (u32 i = 0; i < party.GetCount(); ++i)
        {
            party[i].Do([loss, i](GameDriver &) { SetWire({.mDelay = kUsualLine.mDelay, .mLoss = loss}, i + 1); });
        }
        for (f32 left = loss == 1 ? seconds : 0; left > 0; left -= kFrame)
        {
            party.Frame(kFrame);
        }
    }
}

void Together::Begin(u32 count, const WireOptions &wire, void (*rules)())
{
    mParty = std::make_unique<Party>(count, wire);
    mParty->SetRules(rules);
    ASSERT_TRUE(mParty->Begin(Names::kFortLevel));
    Host().Do([](GameDriver &game) { EmptyTheFort(game); });
    mParty->Wait(1.5f); // they don't listen at first
    for (u32 i = 0; i < count; ++i)
    {
        mCharacters.push_back(Get(i).Ask([](GameDriver &) { return FindLocalCharacter(); }));
        ASSERT_NE(mCharacters[i], kNoEntity);
    }
}

Sight Together::See(u32 viewer, u32 whom)
{
    return Get(viewer).Ask(
        [id = mCharacters[whom]](GameDriver &)
        {
            const ActorClient *client = FindActorClient(id);
            return client ? Sight{true,
                                  client->GetPosition(),
                                  client->GetHealth(),
                                  client->GetPosture(),
                                  i32(client->GetCurrentMoveKind()),
                                  client->mTurret}
                          : Sight{};
        });
}

void Together::ExpectSameSight(u32 whom, const char *when, f32 tolerance)
{
    const Sight own = See(whom, whom);
    for (u32 viewer = 0; viewer < mParty->GetCount(); ++viewer)
    {
        const Sight sight = See(viewer, whom);
        EXPECT_TRUE(sight.mIsThere) << when;
        EXPECT_LT(Length3(sight.mPlace - own.mPlace), tolerance) << when << ", seen by " << viewer;
        EXPECT_EQ(sight.mPosture, own.mPosture) << when << ", seen by " << viewer;
        EXPECT_EQ(sight.mTurret, own.mTurret) << when << ", seen by " << viewer;
    }
}

void Together::Put(u32 whom, const Vector3 &place, const Vector3 &direction)
{
    Get(whom).Do([direction](GameDriver &)
                 { FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(direction); });
    Host().Do([=, id = mCharacters[whom]](GameDriver &)
              { gLogicHooks.mPlaceObject(id, place, MatrixFromDirection(direction)); });
    mParty->Wait(0.7f);
    EXPECT_TRUE(mParty->WaitUntil(
        [&]
        {
            return Get(whom).Ask([direction](GameDriver &)
                                 { return Dot3(FindLocalPlayerActor()->GetFacing(), direction) > 0.95f; });
        }));
}

bool Together::IsSeenToStep(u32 viewer, u32 whom, const Vector3 &direction)
{
    Get(whom).Do([direction](GameDriver &)
                 { FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(direction); });
    bool steps = false;
    for (u32 frame = 0; frame < 60 && !steps; ++frame)
    {
        mParty->Frame();
        steps = Get(viewer).Ask(
            [id = mCharacters[whom]](GameDriver &)
            {
                const ActorClient &client = *FindActorClient(id);
                const auto *moves = static_cast<const GameMoveManager *>(client.GetMoveManager());
                return moves->GetLocomotion()->mTurn.IsTurning() ||
                       (client.mTurret != kNoEntity &&
                        client.GetAnimationController()->mState.mSpeed != PoseSpeed::Idle);
            });
    }
    mParty->Wait(1);
    return steps;
}

void Together::Hold(u32 who, u32 key, f32 seconds)
{
    Get(who).Do([key](GameDriver &) { FeedKey(key, true); });
    mParty->Wait(seconds);
    Get(who).Do([key](GameDriver &) { FeedKey(key, false); });
    mParty->Frame();
}

void Together::Click(u32 who, u32 button, f32 seconds)
{
    Get(who).Do([button](GameDriver &) { FeedMouseButton(button, true); });
    mParty->Wait(seconds);
    Get(who).Do([button](GameDriver &) { FeedMouseButton(button, false); });
    mParty->Frame();
}

void Together::TakePictures(const char *name)
{
    if (!std::getenv("PICTURES"))
    {
        return;
    }
    struct Name
    {
        char mText[64];
    } file;
    for (u32 i = 0; i < mParty->GetCount(); ++i)
    {
        std::snprintf(file.mText, sizeof(file.mText), "together_%s_%u", name, i);
        Get(i).Do([](GameDriver &) { ShowWorldPasses(true); });
    }
    mParty->Frame();
    mParty->Frame();
    for (u32 i = 0; i < mParty->GetCount(); ++i)
    {
        std::snprintf(file.mText, sizeof(file.mText), "together_%s_%u", name, i);
        Get(i).Do(
            [file](GameDriver &game)
            {
                game.TakePicture(file.mText);
                ShowWorldPasses(false);
            });
    }
}

// Comparing two worlds

namespace
{
/// An object as a player sees it.
struct Thing
{
    EntityId mId;
    char mText[60];
    Vector3 mPlace;
    f32 mTolerance; // metres; 0: its place doesn't count
    f32 mHealth;    // changes of less than one aren't told
    u32 mRounds;    // others hear of them when he has loaded
};

/// Returns metres. The guest sees the object a moment later.
f32 GetTolerance(const PhysicalObjectClient &object)
{
    constexpr f32 kFar = 0.5f, kLag = 0.4f; // metres, seconds
    constexpr f32 kOnIt = 4;                // metres from a vehicle's middle: he rides along
    constexpr f32 kLorryOnLift = 10;        // metres a second; lifts are put from place to place, and have no velocity
    f32 speed = Length3(object.GetVelocity());
    if (const PhysicalObject *entity = FindPhysicalObject(object.GetId());
        entity && entity->GetClassId() == Lift::kClass)
    {
        speed = static_cast<const Lift *>(entity)->GetLiftFlags() & Lift::Moving ? kLorryOnLift : speed;
    }
    for (const Vehicle *vehicle : GetVehicles())
    {
        const bool isOnIt = Length3(vehicle->GetPosition() - object.GetPosition()) < kOnIt;
        speed = isOnIt ? std::max(speed, std::fabs(vehicle->mSpeed)) : speed;
    }
    return kFar + kLag * speed;
}

struct Census
{
    u32 mCount;
    Thing mThings[700];
};

/// Counts the pieces and returns their middle. outTolerance: how far off other machines may have it, because they hear
/// late of pieces that still fly or roll.
u32 CountBodies(const ContainerClient &container, Vector3 &outMiddle, f32 &outTolerance)
{
    constexpr f32 kLying = 0.5f, kMoving = 3; // metres
    constexpr f32 kLag = 1;                   // seconds: what flies for long is told of that seldom
    u32 count = 0;
    Vector3 sum;
    outTolerance = kLying;
    container.VisitBodies(
        [&](const ModelObject &, const PhysicsComponent &body)
        {
            const bool isMoving = body.GetKind() == BodyKind::Free && !body.IsPhysicsBodyAtRest();
            const f32 speed = isMoving ? Length3(body.GetPhysicsBodyVelocity()) : 0;
            outTolerance = isMoving ? std::max({outTolerance, kMoving, kLag * speed}) : outTolerance;
            sum += body.GetPhysicsBodyPosition();
            ++count;
        });
    outMiddle = count > 0 ? sum / static_cast<f32>(count) : container.GetPosition();
    return count;
}

/// Describes the object. Dead bodies may lie in slightly different places, and have their own tests.
void Describe(const ClientObject &object, Thing &thing)
{
    const auto write = [&thing]<class... Words>(const char *format, Words... words)
    { std::snprintf(thing.mText, sizeof(thing.mText), format, words...); };
    const EntityId id = object.GetId();
    if (const ActorClient *character = FindActorClient(id))
    {
        const Item *weapon = character->GetWeaponInUse();
        const bool isAlive = character->GetHealth() > 0;
        thing.mPlace = character->GetPosition();
        thing.mTolerance = isAlive ? GetTolerance(*character) : 0;
        thing.mHealth = isAlive ? character->GetHealth() : 0;
        thing.mRounds = isAlive && weapon ? weapon->GetUnits() : 0;
        isAlive ? write("%s, posture %d, weapon %X %s",
                        character->GetPlayerId() != kNoEntity ? "player" : "character",
                        i32(character->GetPosture()),
                        weapon ? weapon->GetId() : 0,
                        character->IsCurrentWeaponPutAway() ? "away" : "in hand")
                : write("dead");
    }
    else if (const PickupObjectClient *pickup = GetPickupClients().FindClassInstance(id))
    {
        thing.mPlace = pickup->GetPosition();
        thing.mTolerance = pickup->IsTaken() ? 0 : GetTolerance(*pickup);
        write(pickup->IsTaken() ? "taken" : "pickup of %d", pickup->GetContent().mQuantity);
    }
    else if (const ContainerClient *container = GetContainerClients().FindClassInstance(id))
    {
        const u32 bodies = CountBodies(*container, thing.mPlace, thing.mTolerance);
        write("container, %s, %u bodies", container->GetContent() ? "on" : "off", bodies);
    }
    else if (const ObjectiveClient *objective = GetObjectiveClients().FindClassInstance(id))
    {
        const ObjectiveContent &content = objective->GetContent();
        write("objective, state %u, count %u, clock %s",
              u32(content.mState),
              content.mCount,
              objective->IsTimerRunning() ? "on" : "off");
        thing.mPlace.x = objective->GetTimeLeft(); // a second counts as a metre
        thing.mTolerance = 0.5f;
    }
    else if (const InteractionTriggerClient *trigger = GetInteractionTriggerClients().FindClassInstance(id))
    {
        write("trigger, %s, %s", trigger->IsActive() ? "on" : "off", trigger->IsInUse() ? "in use" : "free");
    }
    else if (const PhysicalObjectClient *physical = FindPhysicalObjectClient(id))
    {
        const ActorClient *holder = FindActorClient(physical->GetAttachParent());
        thing.mPlace = physical->GetPosition();
        thing.mTolerance = holder && holder->GetHealth() <= 0 ? 0 : GetTolerance(*physical);
        write("thing of class %X, %s", object.GetClassId(), physical->IsActive() ? "on" : "off");
    }
    else
    {
        write("%s", object.IsActive() ? "on" : "off");
    }
}

Census TakeCensus(GameDriver &)
{
    Census census{};
    for (const ClientObject *object : WalkClientObjects())
    {
        // Objects with lower ids, such as a falling helmet, exist on each machine separately.
        if (object->GetId() >= kHostId && census.mCount < std::size(census.mThings))
        {
            Thing &thing = census.mThings[census.mCount++];
            thing.mId = object->GetId();
            Describe(*object, thing);
        }
    }
    EXPECT_LT(census.mCount, std::size(census.mThings)) << "not all were compared";
    return census;
}

std::map<EntityId, Thing> Sort(const Census &census)
{
    std::map<EntityId, Thing> things;
    for (u32 i = 0; i < census.mCount; ++i)
    {
        things[census.mThings[i].mId] = census.mThings[i];
    }
    return things;
}

/// The guest is told of it a moment later.
bool HasJustGone(Program &host, EntityId id)
{
    constexpr f32 kMoment = 0.5f; // seconds
    return host.Ask(
        [id](GameDriver &)
        {
            EntityMessage late;
            late.mId = MessageId::CreateClient;
            late.mSecondId = id;
            late.mTimeStamp = gFrameTimer.mGameClock - kMoment;
            return gMessageHooks.mIsTooLate(late);
        });
}

constexpr char kElsewhere[] = "; the guest has it ";

std::string Compare(Program &hosts, const std::map<EntityId, Thing> &host, const std::map<EntityId, Thing> &guest,
                    bool isFight)
{
    std::string text;
    const auto note = [&text](EntityId id, const std::string &difference)
    { text += std::to_string(id) + ": " + difference + "\n"; };
    for (const auto &[id, thing] : host)
    {
        const auto other = guest.find(id);
        if (other == guest.end())
        {
            note(id, std::string(thing.mText) + "; the guest hasn't got it");
        }
        else if (std::string_view(thing.mText) != other->second.mText)
        {
            note(id, std::string(thing.mText) + "; the guest has: " + other->second.mText);
        }
        else if (!isFight && thing.mRounds != other->second.mRounds)
        {
            note(id,
                 std::string(thing.mText) + ", " + std::to_string(thing.mRounds) + " rounds; the guest has " +
                     std::to_string(other->second.mRounds));
        }
        else if (std::fabs(thing.mHealth - other->second.mHealth) > 2)
        {
            // Names the guest's value, because health changes all the time. The text lasts only if the guest keeps a
            // wrong value.
            note(id,
                 std::string(thing.mText) + "; the guest has him at a health of " +
                     std::to_string(other->second.mHealth));
        }
        else if (thing.mTolerance > 0 && !(Length3(thing.mPlace - other->second.mPlace) <= thing.mTolerance)) // or NaN
        {
            note(id,
                 std::string(thing.mText) + kElsewhere + std::to_string(Length3(thing.mPlace - other->second.mPlace)) +
                     " m away");
        }
    }
    for (const auto &[id, thing] : guest)
    {
        if (!host.contains(id) && !HasJustGone(hosts, id))
        {
            note(id, std::string(thing.mText) + "; only the guest has it");
        }
    }
    return text;
}
}

std::vector<std::string> Together::FindDifferences(bool isFight)
{
    const std::map<EntityId, Thing> host = Sort(Host().Ask(TakeCensus));
    std::vector<std::string> texts;
    for (u32 i = 1; i < mParty->GetCount(); ++i)
    {
        texts.push_back(Compare(Host(), host, Sort(Get(i).Ask(TakeCensus)), isFight));
    }
    return texts;
}

void Together::ExpectSameWorld(const char *when)
{
    const std::vector<std::string> texts = FindDifferences(false);
    for (size_t i = 0; i < texts.size(); ++i)
    {
        EXPECT_EQ(texts[i], "") << when << ", host and guest " << i + 1;
    }
}

/// Returns differences that were already there before, however large they were then.
static std::string FindLasting(const std::string &before, const std::string &now)
{
    std::string lasting;
    std::istringstream lines(now);
    for (std::string line; std::getline(lines, line);)
    {
        const std::string what = line.substr(0, line.find(kElsewhere));
        lasting += ("\n" + before).find("\n" + what) != std::string::npos ? line + "\n" : "";
    }
    return lasting;
}

void Together::WatchDifferences(f32 time)
{
    constexpr f32 kInterval = 5, kMoment = 2; // seconds
    if (time < mComparedTime + (mDifferences.empty() ? kInterval : kMoment))
    {
        return;
    }
    mComparedTime = time;
    const std::vector<std::string> now = FindDifferences(true);
    for (size_t i = 0; i < mDifferences.size(); ++i)
    {
        EXPECT_EQ(FindLasting(mDifferences[i], now[i]), "") << "after " << time << " s, host and guest " << i + 1;
    }
    mDifferences = mDifferences.empty() ? now : std::vector<std::string>();
}

std::string Together::FindWhoIsGone()
{
    std::string gone;
    for (u32 i = 0; i < mParty->GetCount(); ++i)
    {
        const bool isThere = Get(i).Ask([](GameDriver &) { return GetObjectiveClients().GetCount() > 0; });
        gone += isThere ? "" : std::to_string(i) + ": " + Get(i).TakeOutput() + "\n";
    }
    return gone;
}

void Together::ExpectSilence()
{
    for (u32 i = 0; i < mParty->GetCount(); ++i)
    {
        EXPECT_EQ(Get(i).IsRunning() ? Get(i).TakeOutput() : "", "") << "printed by " << i;
    }
}
}
