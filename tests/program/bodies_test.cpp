// Bodies in the fort: the dead fall where there is room, and hats fly off.

#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/messages/message_router.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/appearance.h"
#include "game/characters/character_ragdoll.h"
#include "game/characters/down_rules.h"
#include "game/characters/players.h"
#include "game/characters/reference_points.h"
#include "game/objects/body_piece.h"
#include "game/objects/explosion.h"
#include "physics/collision/ray_cast.h"
#include "physics/physics_world.h"
#include "physics/ragdoll_slots.h"
#include "physics/ragdoll_step.h"
#include "render/core/view.h"
#include "render/core/view_drivers.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/player.h"

#include <algorithm>
#include <iterator>
#include <vector>

namespace Kovra
{
static Actor &AddPerson(const char *blueprint, const Vector3 &place, const Vector3 &facing)
{
    auto *actor = new Actor(kNoEntity);
    actor->mBlueprintName = HashName(blueprint);
    actor->mBlueprintCategory = kActorCategory;
    ApplyObjectBlueprint(*actor);
    actor->SetTransform(place, MatrixFromDirection(facing), false);
    actor->ReapplyState();
    actor->ReplicateState(kNoEntity, true);
    return *actor;
}

static void TakePictureFrom(Player &player, const Vector3 &eye, const Vector3 &target, const char *name)
{
    ASSERT_TRUE(player.Run("Player.FlyCam 1"));
    LookAt(eye, target);
    Look(player, name);
}

/// Expects that nobody is stretched, and no wall is between two limbs. A knee may dip into the edge of a step, and skin
/// into a wall.
static void CheckLimbs(const Ragdoll &ragdoll)
{
    constexpr f32 kSkin = 0.01f; // metres
    for (const Joint &joint : ragdoll.mJoints)
    {
        Vector3 ends[2];
        u32 crossings = 0;
        for (u32 i = 0; i < 2; ++i)
        {
            const PhysicsBody &limb = *FindPhysicsBodyById(joint.mSides[i].mBody);
            Vector3 way = ToWorld(limb.mRotation, joint.mSides[i].mAnchor);
            ends[i] = limb.mPosition + way;
            const f32 length = NormaliseVector3(way);
            RayHit wall;
            crossings +=
                RayTestStaticWorld({.mStart = limb.mPosition, .mDirection = way, .mLength = length - kSkin}, wall);
        }
        EXPECT_NE(crossings, 1u) << "in a wall";
        EXPECT_LT(Length3(ends[0] - ends[1]), 0.015f) << "stretched";
    }
}

/// Puts the player's character there and aims well.
template <class FindTarget>
static void ShootFrom(Player &player, const Vector3 &place, const FindTarget &findTarget)
{
    const ActorClient &soldier = *FindLocalPlayerActor();
    ASSERT_TRUE(player.Run("Player.FlyCam 0"));
    gLogicHooks.mPlaceObject(soldier.GetId(), place, MatrixFromDirection(findTarget() - place));
    FeedMouseButton(1, true);
    for (u32 frame = 0; frame < 60; ++frame)
    {
        soldier.GetCharacterCamera()->SetCameraLookDirection(Normalised(findTarget() - GetCurrentView().mPosition));
        player.Frame(1.0f / 60);
    }
    player.Click();
    FeedMouseButton(1, false);
}

static void ThrowTwentyDownTheCellarStairs(f32 impulse)
{
    Player player({.mDrawsWorld = false});
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    std::vector<EntityId> people;
    for (u32 i = 0; i < 20; ++i)
    {
        const f32 down = 0.9f * f32(i % 4); // the stairs' way, metres
        Actor &actor = AddPerson("Drudge",
                                 At(i & 1 ? -11.9f : -11.2f, 8.6f + down, -0.64f * down + 0.1f),
                                 Vector3{RandomFloatInRange(-1, 1), 0, RandomFloatInRange(-1, 1)});
        people.push_back(actor.GetId());
        player.Frame();
        DamageEvent blast = MakeDamageEvent(kBlastDamage, actor.GetId(), 1000);
        blast.mPosition = actor.GetPosition() + kWorldUp * RandomFloatInRange(0.3f, 1.5f);
        blast.mDirection = {RandomFloatInRange(-0.3f, 0.3f), 0, 1};
        blast.mImpulse = impulse;
        SendDamageEvent(blast);
        player.Wait(i % 4 == 3 ? 0.7f : 0.02f, 0.02f);
    }
    EXPECT_EQ(GetRagdollSlotCount(), 20u);
    player.Wait(5, 1.0f / 60);
    EXPECT_EQ(CountMovingRagdolls(), 0u);
    std::vector<Vector3> places;
    for (const EntityId id : people)
    {
        const ActorClient *client = FindActorClient(id);
        ASSERT_TRUE(client && client->IsRagdoll());
        places.push_back(client->GetPosition());
        EXPECT_LT(places.back().y, 3.2f) << "through the floor";
        EXPECT_GT(places.back().y, -1.2f);
        CheckLimbs(*client->GetRagdoll()->GetRagdoll());
    }
    player.Wait(0.5f);
    for (u32 i = 0; i < people.size(); ++i)
    {
        EXPECT_EQ(FindActorClient(people[i])->GetPosition(), places[i]) << "trembles";
    }
    TakePictureFrom(player, At(-8.6f, 14.6f, -1.3f), At(-11.4f, 13.2f, -2.8f), "bodies_heap");
    TakePictureFrom(player, At(-11.5f, 7, 1.7f), At(-11.5f, 12.5f, -2.6f), "bodies_heap_from_above");
}

TEST(BodiesInTheFort, TwentyThrownDownTheCellarStairsLieStillWithinFiveSeconds)
{
    for (const f32 impulse : {133.0f, 200.0f})
    {
        SCOPED_TRACE(impulse);
        ThrowTwentyDownTheCellarStairs(impulse);
    }
}

/// Returns to the last checkpoint, or to the start.
static bool GoBack(Player &player, const char *line)
{
    return player.Run(line) && player.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) &&
           player.ReachPlay();
}

TEST(BodiesInTheFort, TheDeadLieWhereTheyFellAfterACheckpoint)
{
    Player player({.mDrawsWorld = false});
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    // On the cellar stairs, at their foot, beside a wall and in the open.
    const Vector3 places[] = {At(-11.5f, 9.5f, -0.5f), At(-11.5f, 12, -1.9f), At(-7.5f, -6, 0), At(-2, -6, 0)};
    std::vector<EntityId> people;
    for (const Vector3 &place : places)
    {
        people.push_back(AddPerson("Rifleman", place, {0.6f, 0, 0.8f}).GetId());
        player.Frame();
        DamageEvent shot = MakeDamageEvent(HashName("Bullet"), people.back(), 1000);
        shot.mBone = 3;
        shot.mDirection = {0, 0, 1};
        shot.mPosition = place + kWorldUp * 1.3f;
        shot.mImpulse = 30;
        SendDamageEvent(shot);
    }
    player.Wait(6, 1.0f / 60);
    const auto getBodies = [&]
    {
        std::vector<std::pair<Vector3, Vector3>> bodies; // hips, head
        for (const EntityId id : people)
        {
            const ActorClient *client = FindActorClient(id);
            ModelPlace head;
            EXPECT_TRUE(client && client->IsRagdoll() && client->GetModel());
            client->GetModel()->GetModelPose(0);
            client->GetModel()->GetBoneModelSpaceTransform(6, head, true);
            bodies.emplace_back(client->GetPosition(), head.mPosition);
            for (const PhysicsBody *limb : client->GetRagdoll()->GetRagdoll()->mBodies)
            {
                RayHit hit;
                CastRay({.mStart = limb->mPosition + kWorldUp, .mDirection = kWorldDown, .mLength = 1.5f}, hit);
                EXPECT_EQ(hit.mEntity, id) << "shots go through";
            }
        }
        return bodies;
    };
    const auto before = getBodies();
    TakePictureFrom(player, At(-11.5f, 7, 1.7f), At(-11.5f, 12.5f, -2.6f), "bodies_before_1");
    TakePictureFrom(player, At(-4.5f, -9, 2.2f), At(-5, -5.5f, 0), "bodies_before_2");
    ASSERT_TRUE(player.Run("Player.FlyCam 0") && player.ReachCheckpoint());
    ASSERT_TRUE(GoBack(player, "Dravik2.Checkpoint.Load"));
    for (const f32 time : {0.1f, 3.0f})
    {
        player.Wait(time, 1.0f / 60);
        const auto after = getBodies();
        for (u32 i = 0; i < people.size(); ++i)
        {
            EXPECT_LT(Length3(after[i].first - before[i].first), 0.05f) << i << " after " << time;
            EXPECT_LT(Length3(after[i].second - before[i].second), 0.05f) << i << " after " << time;
        }
    }
    TakePictureFrom(player, At(-11.5f, 7, 1.7f), At(-11.5f, 12.5f, -2.6f), "bodies_after_1");
    TakePictureFrom(player, At(-4.5f, -9, 2.2f), At(-5, -5.5f, 0), "bodies_after_2");

    // The first shot moves the limb that it hits.
    const Ragdoll &ragdoll = *FindActorClient(people.back())->GetRagdoll()->GetRagdoll();
    const auto getWay = [&ragdoll](const PhysicsBody *body)
    { return Length3(body->mPosition - GetRagdollRootPosition(ragdoll)); };
    const PhysicsBody &limb =
        **std::max_element(ragdoll.mBodies.begin(),
                           ragdoll.mBodies.end(),
                           [&](const PhysicsBody *a, const PhysicsBody *b) { return getWay(a) < getWay(b); });
    const Vector3 limbBefore = limb.mPosition, hipsBefore = GetRagdollRootPosition(ragdoll);
    DamageEvent shot = MakeDamageEvent(HashName("Bullet"), people.back(), 10);
    shot.mPosition = limb.mPosition;
    shot.mDirection = {1, 0, 0};
    shot.mImpulse = 30;
    SendDamageEvent(shot);
    player.Wait(0.2f, 1.0f / 60);
    EXPECT_GT(limb.mPosition.x - limbBefore.x, 0.02f);
    EXPECT_LT(GetRagdollRootPosition(ragdoll).x - hipsBefore.x, 0.05f);
}

TEST(BodiesInTheFort, TheDeadStayWhileAFriendLooksAtThem)
{
    Player player({.mDrawsWorld = false});
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    ActorClient &fallen = *AddPerson("Rifleman", At(-2, -6, 0), {0, 0, 1}).FindClient();
    ActorClient &other = *AddPerson("Rifleman", At(-2, -10, 0), {0, 0, 1}).FindClient();
    player.Frame();
    SendDamageEvent(MakeDamageEvent(HashName("Bullet"), fallen.GetId(), 1000));
    ASSERT_TRUE(player.Run("Player.FlyCam 1"));
    LookAt(At(-2, -6, 40), At(-2, -6, 80)); // this machine's player sees the sky
    player.Wait(3);
    ASSERT_TRUE(fallen.GetRagdoll());
    const Vector3 way = Normalised(fallen.GetPosition() - other.GetPosition());
    other.SetLookDirection(way);
    EXPECT_FALSE(fallen.GetRagdoll()->IsSeen()) << "he is nobody's";
    other.mPlayer = 77; // of another machine
    EXPECT_TRUE(fallen.GetRagdoll()->IsSeen());
    other.SetLookDirection(-way);
    EXPECT_FALSE(fallen.GetRagdoll()->IsSeen());
    other.mPlayer = kNoEntity;
}

TEST(BodiesInTheFort, BlastsThrowWhomTheyKill)
{
    Player player({.mDrawsWorld = false});
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    const Vector3 place = At(-2, -6, 0);
    Actor &thrown = AddEnemy("Rifleman", place);
    Actor &fallen = AddEnemy("Rifleman", place + Vector3{9, 0, 0});
    player.Wait(0.1f);
    ApplyExplosion({.mDamageType = kBlastDamage,
                    .mDamage = 500,
                    .mImpulse = 150, // as of a grenade
                    .mInnerRadius = 2,
                    .mOuterRadius = 6,
                    .mPosition = place + Vector3{-1, -0.2f, 0}});
    DamageEvent bullet = MakeDamageEvent(HashName("Bullet"), fallen.GetId(), 500);
    bullet.mDirection = {1, 0, 0};
    SendDamageEvent(bullet);
    player.Frame();
    const ActorClient &flier = *thrown.FindClient();
    EXPECT_TRUE(flier.IsRagdoll());
    EXPECT_FALSE(fallen.FindClient()->IsRagdoll()) << "a clip leads to it";
    player.Wait(2, 1.0f / 60);
    EXPECT_GT(flier.GetPosition().x - place.x, 1.5f);
}

/// Rows of people who are shot in the same way, on level ground, on stairs and on a slope: deaths_*.png.
TEST(BodiesInTheFort, DISABLED_DeathsLook)
{
    Player player({.mWidth = 1280, .mHeight = 720, .mShadowDetail = 3, .mHasEffects = true, .mDrawsWorld = false});
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    ASSERT_TRUE(player.Run("Render.Enable.GUI 0"));
    EmptyTheFort(player);
    FindActor(FindLocalCharacter())->SetActorOptionByte(true);
    struct Row
    {
        const char *mName;
        Vector3 mFirst, mStep, mWay, mEye, mTarget;
    };
    const Row rows[] = {
        {"yard", At(-5.4f, -4.6f, 0), {1.4f, 0, 0}, {0, 0, 1}, At(-1.2f, -9.6f, 3.4f), At(-1.2f, -4.8f, 0)},
        {"stairs", At(-11.5f, 8.6f, -0.1f), {0, 0.5f, 0.8f}, {0, 0, 1}, At(-11, 14, -0.9f), At(-11.5f, 8, -0.9f)},
        {"slope", At(-7, 22, 2.2f), {1.6f, 0, 0}, {0, 0, 1}, At(-1.5f, 28, 4), At(-1.5f, 22, 1.6f)}};
    for (const Row &row : rows)
    {
        std::vector<EntityId> people;
        for (u32 i = 0; i < 8; ++i)
        {
            Actor &person = AddEnemy(i % 2 ? "Rifleman" : "Drudge", row.mFirst + f32(i) * row.mStep);
            person.SetTransform(person.GetPosition(), MatrixFromDirection(-row.mWay), true);
            people.push_back(person.GetId());
        }
        player.Wait(0.5f, 1.0f / 60);
        ASSERT_TRUE(player.Run("Player.FlyCam 1"));
        for (const EntityId id : people)
        {
            DamageEvent shot = MakeDamageEvent(HashName("Bullet"), id, 1000);
            shot.mBone = 3;
            shot.mDirection = row.mWay;
            shot.mPosition = FindActor(id)->GetPosition() + kWorldUp * 1.3f;
            shot.mImpulse = 30;
            SendDamageEvent(shot);
        }
        f32 time = 0;
        for (const f32 moment : {0.3f, 0.55f, 0.8f, 1.1f, 1.5f, 3.0f})
        {
            player.Wait(moment - time, 1.0f / 60);
            time = moment;
            LookAt(row.mEye, row.mTarget);
            Look(player, std::string("deaths_") + row.mName + "_" + std::to_string(int(100 * moment + 1000)).substr(1));
        }
        ASSERT_TRUE(player.Run("Player.FlyCam 0"));
        EmptyTheFort(player);
    }
}

TEST(BodiesInTheFort, HelmetFliesOffWhenTheHeadIsHit)
{
    Player player({.mDrawsWorld = false});
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    const Vector3 place = At(-2, -6, 0);
    Actor &rifleman = AddPerson("Rifleman", place, {0, 0, -1});
    player.Frame();
    const ActorClient *client = rifleman.FindClient();
    ASSERT_TRUE(client && client->GetModel());
    const u32 whole = client->GetModel()->GetPart(0)->mId;
    TakePictureFrom(player, place + Vector3{-0.8f, -1.8f, -1.6f}, place + kWorldUp * 1.6f, "bodies_helmet_on");
    const auto hit = [&](bool hitsHead)
    {
        DamageEvent event = MakeDamageEvent(HashName("Bullet"), rifleman.GetId(), 10);
        event.mPosition = place + kWorldUp * 1.75f;
        event.mDirection = {0, 0, 1};
        event.mHitsHead = hitsHead;
        SendDamageEvent(event);
        player.Wait(0.1f, 0.02f);
    };
    hit(false);
    EXPECT_EQ(client->GetModel()->GetPart(0)->mId, whole);
    ShootFrom(player,
              place - Vector3{0, 0, 4},
              [&rifleman]
              {
                  Vector3 head;
                  EXPECT_TRUE(GetEntityLocatorTransform(rifleman.GetId(), GetHatLocator(), &head, nullptr));
                  return head;
              });
    player.Wait(0.1f, 0.02f);
    EXPECT_NE(client->GetModel()->GetPart(0)->mId, whole);
    const PhysicalObjectClient *helmet = FindPhysicalObjectClient(503);
    ASSERT_NE(helmet, nullptr);
    TakePictureFrom(
        player, place + Vector3{-1.8f, -1.8f, -1.6f}, place + Vector3{0, -1.6f, 0.5f}, "bodies_helmet_flies");
    hit(true);
    EXPECT_EQ(FindPhysicalObjectClient(helmet->GetId() + 1), nullptr) << "there is only one";
    player.Wait(3, 1.0f / 60);
    EXPECT_NEAR(helmet->GetPosition().y, 0, 0.25f);
    TakePictureFrom(
        player, helmet->GetPosition() + Vector3{-0.7f, -0.8f, -0.6f}, helmet->GetPosition(), "bodies_helmet_lies");
}

TEST(BodiesInTheFort, SomeOfTheDeadRiseAgainOnce)
{
    Player player({.mDrawsWorld = false});
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    gDownRules = {.mIsExtended = true};
    const Blueprint *rules = GetAIRulesBlueprint();
    ASSERT_GT(GetBlueprintFloat(rules, AiRulesAttribute::kRisingChance, 0), 0) << "the data have some rise";
    Actor *drudge = nullptr;
    for (u32 i = 0; i < 60 && !(drudge && drudge->IsDown()); ++i)
    {
        drudge = &AddEnemy("Drudge", At(-2 + 0.1f * f32(i), -6, 0));
        player.Wait(0.5f, 0.05f);
        gDownRules.mSecondTimer = 1000;
        DamageEvent shot = MakeDamageEvent(HashName("Bullet"), drudge->GetId(), 500, FindLocalCharacter());
        shot.mBone = 3; // into the chest: it falls by a clip
        shot.mDirection = {0, 0, 1};
        shot.mPosition = drudge->GetPosition() + kWorldUp;
        shot.mImpulse = 30;
        SendDamageEvent(shot);
        EXPECT_EQ(drudge->GetHealth(), 0);
        if (!drudge->IsDown())
        {
            DestroyEntityAndNotify(*drudge);
        }
    }
    ASSERT_TRUE(drudge->IsDown());
    const EntityId id = drudge->GetId();
    player.Wait(4);
    TakePictureFrom(player, drudge->GetPosition() + Vector3{-1.8f, -1.8f, -2.4f}, drudge->GetPosition(), "bodies_lies");
    EXPECT_TRUE(player.WaitUntil([drudge] { return drudge->GetHealth() > 0; }));
    player.Wait(1.2f, 1.0f / 60);
    TakePictureFrom(
        player, drudge->GetPosition() + Vector3{-1.8f, -1.8f, -2.4f}, drudge->GetPosition(), "bodies_rises");
    player.Wait(3, 1.0f / 60);
    TakePictureFrom(player,
                    drudge->GetPosition() + Vector3{-1.8f, -1.8f, -2.4f},
                    drudge->GetPosition() + kWorldUp,
                    "bodies_has_risen");
    ASSERT_EQ(FindActor(id), drudge);
    EXPECT_FALSE(drudge->IsDown());
    EXPECT_FALSE(drudge->FindClient()->IsRagdoll());
    EXPECT_FALSE(drudge->CanBeDowned()) << "once is enough";
    RayHit hit;
    const RayQuery shot = {.mStart = drudge->GetPosition() + Vector3{0, -1.1f, -3}, .mLength = 6};
    EXPECT_TRUE(CastRay(shot, hit) && hit.mEntity == id) << "he can be shot again";
    SendDamageEvent(MakeDamageEvent(HashName("Bullet"), id, 500));
    EXPECT_EQ(drudge->GetHealth(), 0);
    EXPECT_FALSE(drudge->IsDown());
}

/// Applies any hit, and any order that a level can give.
static void Trouble(EntityId whom, EntityId other)
{
    constexpr NameHash kTypes[] = {
        HashName("Bullet"), kMeleeDamage, kBlastDamage, kResurrectDamage, kFinalDamage, HashName("Fall"), 0};
    constexpr MessageId kOrders[] = {MessageId::Activate,
                                     MessageId::Deactivate,
                                     MessageId::Hide,
                                     MessageId::Unhide,
                                     MessageId::CollisionsOff,
                                     MessageId::CollisionsOn,
                                     MessageId::MakeDead,
                                     MessageId::RestoreHealth,
                                     MessageId::StartReviving,
                                     MessageId::StopReviving,
                                     MessageId::AdvanceDowned,
                                     MessageId::SetInvulnerable,
                                     MessageId::DeathNotice,
                                     MessageId::PauseAi,
                                     MessageId::AttachToEntity,
                                     MessageId::Detach,
                                     MessageId::Freeze,
                                     MessageId::Unfreeze,
                                     MessageId::Destroy};
    const auto draw = [](u32 count) { return u32(RandomIntInRange(0, i32(count) - 1)); };
    if (draw(2) == 0)
    {
        struct
        {
            u32 mWords[8];
        } payload = {{other, draw(3), draw(2)}};
        EntityMessage *message = CreateEntityMessage(kOrders[draw(std::size(kOrders))], payload);
        message->mAddress = message->mSecondId = whom;
        PostEntityMessage(message);
        return;
    }
    DamageEvent event = MakeDamageEvent(kTypes[draw(std::size(kTypes))], whom, f32(draw(150)), other);
    event.mPosition = FindActor(whom)->GetPosition() + kWorldUp * 1.4f;
    event.mDirection = Normalised(Vector3{RandomFloatInRange(-1, 1), 0.1f, RandomFloatInRange(-1, 1)});
    event.mImpulse = f32(draw(300));
    event.mBone = i32(draw(80)) - 1;
    event.mHitsHead = draw(3) == 0;
    event.mHitsBelly = draw(3) == 0;
    event.mIsQuiet = draw(4) == 0;
    SendDamageEvent(event);
}

TEST(BodiesInTheFort, NobodyIsLeftHalfDead)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    EmptyTheFort(player);
    gDownRules = {.mIsExtended = true};
    const EntityId soldier = FindLocalPlayerActor()->GetId();
    std::vector<EntityId> people;
    for (u32 step = 0; step < 400; ++step)
    {
        std::erase_if(people, [](EntityId id) { return !FindActor(id); });
        if (people.size() < 5)
        {
            constexpr const char *kWho[] = {"Drudge", "Rifleman", "Captain", "Climber"};
            people.push_back(AddPerson(kWho[step % 4], At(f32(step % 10) - 5, -7, 0), {0, 0, -1}).GetId());
        }
        const auto draw = [&] { return people[u32(RandomIntInRange(0, i32(people.size()) - 1))]; };
        const EntityId whom = draw();
        Trouble(whom, draw());
        FindActor(soldier)->SetHealth(100);
        player.Frame(0.05f);
    }
    for (const EntityId id : people)
    {
        for (const MessageId order : {MessageId::Unfreeze, MessageId::Activate, MessageId::CollisionsOn})
        {
            if (Actor *actor = FindActor(id))
            {
                SendEntityMessage(*actor, CreateEntityMessage(order));
            }
        }
    }
    FindActor(soldier)->SetActorOptionByte(true);
    player.Wait(20);
    for (const ActorClient *client : GetActorClients())
    {
        const Actor *entity = client->FindEntityHalf();
        ASSERT_NE(entity, nullptr);
        SCOPED_TRACE(client->GetId());
        EXPECT_EQ(client->IsAlive(), entity->GetHealth() > 0);
        EXPECT_EQ(client->IsRagdoll(), !client->IsAlive());
        EXPECT_EQ(client->GetPosture(), entity->GetPosture());
        EXPECT_FALSE(entity->IsDown());
    }
    EXPECT_EQ(player.TakeOutput(), "");
}
}
